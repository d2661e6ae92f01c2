#pragma once

#include <vector>

#include "table/ruled/rules.h"

namespace lumora::table {

// Rules that form one line of a table.
struct RuleCluster {
    int position = 0;
    int coverage = 0;  // drawn length, overlaps counted once
    bool operator==(const RuleCluster&) const = default;
};

// Joins rules of one direction that lie within 15 pixels, by ascending position.
[[nodiscard]] std::vector<RuleCluster> cluster_rule_positions(std::vector<RuleSegment> rules);

}  // namespace lumora::table
