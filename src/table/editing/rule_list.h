#pragma once

#include <vector>

#include "store/records.h"

namespace lumora::table {

// Rules of one direction that lie within this distance are one rule.
inline constexpr float same_rule_distance = 2.5f;

// Whether two rules lie on one line, wherever they begin and end.
[[nodiscard]] bool same_track(const TableRule& a, const TableRule& b);

// Adds a rule to the list, joined with those it touches, or cuts it out of them. A segment
// without length or with a value that is not finite changes nothing.
void merge_rule_segment(std::vector<TableRule>& rules, const TableRule& segment, bool erase);

}  // namespace lumora::table
