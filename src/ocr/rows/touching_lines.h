#pragma once

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Cuts the ink where a letter's tail touches the marks of a letter in the line below, as "g" over "ễ" does on
// copies: one piece in two lines makes a single row of both. Tells whether it cut any.
bool part_touching_lines(Page& page);

}  // namespace lumora::ocr
