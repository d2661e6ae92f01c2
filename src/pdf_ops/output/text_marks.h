#pragma once

#include <string>
#include <vector>

#include "store/overlays.h"

namespace lumora::pdf_ops {

// Appends the operations that draw the marks on a page of that size in points, origin at the lower
// left corner. `multiply` names the graphics state for highlights, which keeps the text below legible.
void build_markup_content_ops(std::string& content, const std::vector<TextMark>& marks, float width,
                              float height, const std::string& multiply);

}  // namespace lumora::pdf_ops
