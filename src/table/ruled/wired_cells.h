#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "store/records.h"
#include "table/ruled/rules.h"

namespace lumora::table {

// The lines of a table's grid and what they were made of.
struct WiredGrid {
    std::vector<int> rows;     // y of each line, ascending; at least two
    std::vector<int> columns;  // x of each line
    std::vector<RuleSegment> horizontal;
    std::vector<RuleSegment> vertical;
    std::vector<int> sure_rows;   // of rows, those that part all cells: dots, or figures beside each other
    std::vector<int> rows_apart;  // of rows, those between rows of figures
    std::vector<std::pair<int, int>> figures_apart;  // of rows_apart, with each column of figures
    std::vector<int> head_ends;  // of rows, those between the names of columns and figures
};

struct WiredCells {
    std::vector<TableCell> cells;  // row by row, without texts
    std::string html;
};

// Cells of a grid: neighbours that no rule parts become one cell, and so do columns that a
// text runs across. Cell ids begin with `table_id`.
[[nodiscard]] WiredCells build_wired_cells(const WiredGrid& grid, const WiredRules& page,
                                           std::span<const Line> lines, const std::string& table_id);

}  // namespace lumora::table
