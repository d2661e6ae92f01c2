#pragma once

#include <string>
#include <vector>

#include "base/geometry.h"
#include "store/overlays.h"

namespace lumora::pdf_ops {

// The line that strikes the text out or underlines it, in points. y grows downwards.
struct MarkLine {
    Point from, to;
    float width = 0;
};
// `area`: one of the mark's rectangles in points. The line runs with the text, however that is turned.
[[nodiscard]] MarkLine line_of_mark(const TextMark& mark, const Box& area);

// Appends the operations that draw the marks on a page of that size in points, origin at the lower
// left corner. `multiply` names the graphics state for highlights, which keeps the text below legible.
void build_markup_content_ops(std::string& content, const std::vector<TextMark>& marks, float width,
                              float height, const std::string& multiply);

}  // namespace lumora::pdf_ops
