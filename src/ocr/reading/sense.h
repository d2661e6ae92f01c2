#pragma once

#include <vector>

#include "ocr/reading/line_reader.h"

namespace lumora::ocr {

// The letter without its marks, in its own case.
[[nodiscard]] char32_t base_letter(char32_t letter);

// Whether a capital looks like its small letter: only their size tells, and a short row shows none.
[[nodiscard]] bool looks_like_small(char32_t letter);

void make_small(Letter& letter);

// Decides by the words beside it what the ink of a letter leaves open: its marks, whether it is a
// capital, and whether a letter of a date or an amount is a digit. "địa điếm" becomes "địa điểm" when the
// model saw a chance for it. How often words stand side by side is written in word_pairs.txt.
void settle_by_sense(std::vector<Letter>& letters);

}  // namespace lumora::ocr
