#pragma once

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Cuts the page's rows where columns part: at every wide gap, and at narrower ones above or below which
// others stand.
void cut_columns(Page& page);

}  // namespace lumora::ocr
