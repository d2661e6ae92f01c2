#pragma once

#include <vector>

#include "ocr/reading/line_reader.h"
#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Reads the numbers that are filled in by hand where letters and decisions leave room for them:
// "Số: 440/QĐ-UBND", "ngày 20 tháng 02". The model knows print only and makes letters of them. They stay
// doubtful enough to be reviewed. `left` is where the model's picture of the row begins on the page.
void read_handwritten_numbers(std::vector<Letter>& letters, const Page& page, const Row& row, int left);

}  // namespace lumora::ocr
