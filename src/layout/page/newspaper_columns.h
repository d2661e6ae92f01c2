#pragma once

#include <optional>
#include <span>

#include "layout/lines/line_view.h"

namespace lumora::layout {

// Where running text stands in two columns: from the first line of one of them to the last.
struct NewspaperColumns {
    Box left;
    Box right;

    [[nodiscard]] Box box() const { return united(left, right); }
    [[nodiscard]] float split_x() const { return (left.x1 + right.x0) / 2; }
};

// Finds the largest such part of a page. `others` are its pictures and tables: they may stand
// in a column, or end both when they reach over the gap between them.
//
// The columns must be of one width and full of text; what stands beside each other in forms,
// letterheads and signatures is none of that.
[[nodiscard]] std::optional<NewspaperColumns> find_newspaper_columns(std::span<const LineView> lines,
                                                                     std::span<const Box> others,
                                                                     float page_width, float line_height);

}  // namespace lumora::layout
