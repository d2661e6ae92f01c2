#pragma once

#include <cstdint>
#include <vector>

#include "store/records.h"

namespace lumora::table {

// Brings back the stops that a bad copy washed out of amounts, where others in the column have theirs:
// "2 032 113 000" below "1.535.830.000". `cell_lines` are the cells' own lines.
void restore_stops(Table& table, std::vector<Line>& cell_lines, std::uint64_t page_index);

}  // namespace lumora::table
