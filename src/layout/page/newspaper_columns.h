#pragma once

#include <algorithm>
#include <optional>
#include <span>

#include "layout/lines/line_view.h"
#include "layout/model/blocks.h"

namespace lumora::layout {

// Where running text stands in two columns: from the first line of one of them to the last.
struct NewspaperColumns {
    Box left;
    Box right;
    bool apart = false;  // their lines have no common rows
    bool pages = false;  // two pages side by side: an open book, copies on one sheet

    // Text flows on in columns of one width only.
    [[nodiscard]] bool are_alike() const {
        return std::max(left.width(), right.width()) <= 1.25f * std::min(left.width(), right.width());
    }

    [[nodiscard]] Box box() const { return united(left, right); }
    [[nodiscard]] float split_x() const { return (left.x1 + right.x0) / 2; }
};

// Finds the largest such part of a page. `others` are its pictures and tables: they may stand
// in a column, or end both when they reach over the gap between them.
//
// The columns must be of one width and full of text, or have many lines at heights of their own; what stands
// beside each other in forms, letterheads and signatures is none of that.
[[nodiscard]] std::optional<NewspaperColumns> find_newspaper_columns(std::span<const LineView> lines,
                                                                     std::span<const Box> others,
                                                                     const PageFrame& page,
                                                                     float line_height);

}  // namespace lumora::layout
