#pragma once

#include <vector>

#include "preprocess/rules/drawn_rules.h"
#include "store/records.h"

namespace lumora::table {

// Makes one word of the digits of a number that has a box for each, and one line of numbers side by side.
void join_boxed_digits(std::vector<Line>& lines, std::vector<preprocess::DigitBoxes> boxes);

}  // namespace lumora::table
