#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "table/text_rows/column_grid.h"
#include "table/text_rows/token_rows.h"

namespace lumora::table {

// Which lines of text begin a row of the table; the others go on with the cells above them.
//
// Writers break a line only where the next word has no room left, never between two figures, and rows
// mostly stand farther apart than the lines of one cell. `rules` are the heights of the rules that run
// along the whole table, ascending: no row lies on both sides of one.
[[nodiscard]] std::vector<std::size_t> find_row_starts(std::span<const TokenRow> lines,
                                                       const ColumnGrid& columns,
                                                       std::span<const float> rules);

// Whether the last line is nothing but further lines of the cells above it.
[[nodiscard]] bool last_line_goes_on(std::span<const TokenRow> lines, const ColumnGrid& columns,
                                     std::span<const float> rules);

}  // namespace lumora::table
