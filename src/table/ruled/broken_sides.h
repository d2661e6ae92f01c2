#pragma once

#include <span>
#include <vector>

#include "base/geometry.h"
#include "table/ruled/rules.h"

namespace lumora::table {

// Column sides of dashed and dotted grids, whose cells begin their dashes anew so that down a column no two
// are alike: where broken horizontal rules of one length lie below each other, ink that reaches from
// each to the next. Sides that run through the `texts` of most rows are stems of letters.
[[nodiscard]] std::vector<RuleSegment> find_broken_sides(const WiredRules& page, std::span<const Box> texts);

}  // namespace lumora::table
