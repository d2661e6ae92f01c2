#pragma once

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Dust can be as large as a full stop, so its place must tell; and stops of one page are much
// alike. Takes any other dot out of its row and off the picture.
void erase_dust(Page& page);

}  // namespace lumora::ocr
