#pragma once

#include <span>

#include "preprocess/rules/drawn_rules.h"
#include "store/records.h"

namespace lumora::table {

using preprocess::DrawnRules;
using preprocess::RuleKind;
using preprocess::RuleSegment;

// Those of the drawn rules that can be of a table: the text of `lines` tells strokes of letters from rules.
[[nodiscard]] DrawnRules extract_wired_rules(DrawnRules drawn, std::span<const Line> lines);

}  // namespace lumora::table
