#pragma once

#include <vector>

#include "table/ruled/rules.h"

namespace lumora::table {

// Where the lines of a table run, in ascending order: rules of one direction that lie within 15 pixels form
// one.
[[nodiscard]] std::vector<int> find_grid_lines(std::vector<RuleSegment> rules);

}  // namespace lumora::table
