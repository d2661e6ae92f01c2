#pragma once

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Moves the lines that are written upwards or downwards, as in the heads of narrow columns, from a page to
// `Page::apart`, where they stand upright. Needs all of the page but its rows. `cell`: a word or two may be
// all that there is.
void take_turned_text(Page& page, bool cell, const RowTest& read);

}  // namespace lumora::ocr
