#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "base/geometry.h"

namespace lumora::pdf_ops {

// What stands in one column of a table.
struct TableColumn {
    float left = 0;
    float right = 0;
    std::vector<std::size_t> pieces;  // of those below the head; some may reach into the next column
};

// `heads`: one row, from left to right. `below`: pieces of text from the top, as they stand in the cells.
// Cells may be empty, and wider than their heads; the table ends where the rows do.
[[nodiscard]] std::vector<TableColumn> find_table_columns(std::span<const Box> heads,
                                                          std::span<const Box> below);

}  // namespace lumora::pdf_ops
