#pragma once

#include <span>
#include <vector>

#include "layout/line_view.h"
#include "layout/paragraph.h"

namespace lumora::layout {

// The tabs that keep the pieces of one printed line where they stand, and its rows of dots as long
// as they are. The text is that of line_paragraph(); it begins `indent` twips from the margin.
[[nodiscard]] std::vector<Tab> find_row_tabs(std::span<const LineView* const> row,
                                             const SynthesisContext& context, std::uint64_t indent);

}  // namespace lumora::layout
