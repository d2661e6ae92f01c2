#pragma once

#include <vector>

#include "ocr/reading/line_reader.h"

namespace lumora::ocr {

// Mends the best reading of a row by all readings of it, itself among them: in words that all others see
// alike, and in the marks of letters.
void settle_by_readings(std::vector<Letter>& best, const std::vector<std::vector<Letter>>& readings);

}  // namespace lumora::ocr
