#pragma once

#include <vector>

#include "pdf_ops/redaction/searched_page.h"

namespace lumora::pdf_ops {

// Parts a page's lines where cells of tables or columns meet, and joins those of a cell that wrap for lack
// of room.
[[nodiscard]] std::vector<SearchedLine> read_searched_lines(const DetectionText& text);

}  // namespace lumora::pdf_ops
