#pragma once

#include <string>

#include "ocr/reading/raw_line.h"

// The reader answers nothing to dirt, pen strokes and pictures. What it does read of them, unsure as it is,
// is told here; what its shape alone tells is taken off the page before, in `ocr/rows`.
namespace lumora::ocr {

// Whether there is a letter or a figure. Raised digits alone are what the specks of a seal read as.
[[nodiscard]] bool has_letter(const std::string& text);

// `among_marks`: a lone letter or "+" may be one of a table's marks.
[[nodiscard]] bool reads_as_dirt(const RawOcrLine& line, bool among_marks = false);

}  // namespace lumora::ocr
