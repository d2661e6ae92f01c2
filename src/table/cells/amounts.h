#pragma once

#include <cstdint>
#include <vector>

#include "store/records.h"

namespace lumora::table {

// Brings back the stops that a bad copy washed out of amounts, where others in the column have theirs:
// "2 032 113 000" below "1.535.830.000". "73595" and "73,595" among those are to be reviewed. A round sign
// among letters, as on timesheets, is an "O". `cell_lines` are the cells' own lines.
void mend_by_columns(Table& table, std::vector<Line>& cell_lines, std::uint64_t page_index);

}  // namespace lumora::table
