#pragma once

#include <vector>

#include "ocr/rows/ink.h"
#include "ocr/rows/rules.h"

namespace lumora::ocr {

// The drawn lines that await writing, as leaders: those behind a word, as in "Họ tên: ______", those below
// a colon, and the ones that follow. `blobs` are the letters.
[[nodiscard]] std::vector<Blob> find_writing_lines(const Rules& rules, const std::vector<Blob>& blobs,
                                                   int letter);

}  // namespace lumora::ocr
