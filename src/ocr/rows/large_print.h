#pragma once

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Moves the rows of very large letters from a page to `Page::apart`: titles of certificates, covers and
// posters. Their strokes are as long as rules and their marks as high as the other text, so each row gets a
// page of its own, reduced to the size of usual text. Needs the page's pictures, letter height and paper.
void take_large_print(Page& page, const RowTest& read);

}  // namespace lumora::ocr
