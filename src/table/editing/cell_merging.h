#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/result.h"
#include "store/records.h"

// The table editor changes a table through its cells only. These work on the page in memory;
// run them on a copy and keep that when they succeed.
namespace lumora::table {

// Sorts the cells and recomputes rows, cols and the polygon from them.
void normalize_table_grid(Table& table);

// Text and score from the lines whose centre lies in the cell.
void fill_cell_from_page_lines(TableCell& cell, std::span<const Line> lines);

// Whether these cells, two or more, fill a rectangle of the grid.
[[nodiscard]] bool is_rectangular_cell_block(const Table& table, std::span<const std::string> cell_ids);

// Merges the cells on both sides of each rule. All rule edits of the table go: they were made
// for the old cells.
[[nodiscard]] Result<> erase_rule_merge_cells(Page& page, std::string_view table_id,
                                              std::span<const TableRule> rules);

[[nodiscard]] Table* find_table(Page& page, std::string_view table_id);

}  // namespace lumora::table
