#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/geometry.h"

namespace lumora {

// A character as PDFium lists them: in reading order, with spaces and line breaks of its own
// where the page only has gaps.
struct PdfCharacter {
    char32_t code = 0;
    Box box;  // points; empty for white space
};

struct PdfWord {
    std::string text;
    Box box;
};

using PdfLine = std::vector<PdfWord>;

// The words of every run of text: a line, or the part of it that stands in one column. Files
// cut their text wherever the font changes, for Vietnamese often around each marked letter, so
// the drawing operators say nothing of words.
[[nodiscard]] std::vector<PdfLine> group_into_lines(std::span<const PdfCharacter> characters);

}  // namespace lumora
