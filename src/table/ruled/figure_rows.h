#pragma once

#include <span>

#include "store/records.h"
#include "table/ruled/wired_cells.h"

namespace lumora::table {

// Many ledgers have rules between their columns only: there the figures, which stand on one
// height in several columns, part the rows.
void part_rows_by_figures(WiredGrid& grid, std::span<const Line> lines);

}  // namespace lumora::table
