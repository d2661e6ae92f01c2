#pragma once

#include <span>

#include "preprocess/rules/drawn_rules.h"
#include "store/records.h"

namespace lumora::table {

// Who cuts a table out of a page or screen often leaves its frame outside, so that the rules within run into
// the edges of the picture. Adds the missing sides of the frame there.
void close_cut_frame(preprocess::DrawnRules& rules, std::span<const Line> lines);

}  // namespace lumora::table
