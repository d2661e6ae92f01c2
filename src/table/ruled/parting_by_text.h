#pragma once

#include <span>

#include "store/records.h"
#include "table/ruled/wired_cells.h"

namespace lumora::table {

// A bad copy can have lost the rules between two columns: there the texts part them, which stand beside each
// other in most rows.
void part_columns_by_text(WiredGrid& grid, std::span<const Line> lines);

// Many ledgers and bills have rules between their columns only: there the texts, which stand beside
// each other in most columns, part the rows.
void part_rows_by_text(WiredGrid& grid, std::span<const Line> lines);

// Finds the lines between rows of figures.
void find_figures_apart(WiredGrid& grid, std::span<const Line> lines);

}  // namespace lumora::table
