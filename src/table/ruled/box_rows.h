#pragma once

#include <span>
#include <vector>

#include "store/records.h"
#include "table/ruled/rules.h"

namespace lumora::table {

// Rules that cross each other, directly or through others.
struct RuleGroup {
    std::vector<RuleSegment> horizontal;
    std::vector<RuleSegment> vertical;
};

// Boxes around text that only connectors join, as in the chart of an organisation. Those on one level
// are one row of a table: gives their sides, a group for each level, and takes them out of the others.
// Nothing where no two boxes stand beside each other.
[[nodiscard]] std::vector<RuleGroup> take_box_rows(RuleGroup& rules, std::span<const Line> lines);

}  // namespace lumora::table
