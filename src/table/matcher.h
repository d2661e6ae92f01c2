#pragma once

#include <span>
#include <vector>

#include "store/records.h"

namespace lumora::table {

// What each cell (in the order of `cells`) receives of the lines, unsorted. A line inside one
// cell goes there whole; one that runs across several is cut by its words, each piece with
// the records of its own words. A line that the user edited is never cut: its word records
// show the old text.
[[nodiscard]] std::vector<std::vector<Line>> distribute_lines(std::span<const TableCell> cells,
                                                              std::span<const Line> lines);

// Fills text, auto_text and score of every cell that receives something.
void match_lines_to_table_cells(Table& table, std::span<const Line> lines);

}  // namespace lumora::table
