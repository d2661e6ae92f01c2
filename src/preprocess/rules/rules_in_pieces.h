#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

struct InkPlane {
    std::span<const std::uint8_t> grey;  // width x height
    std::span<const std::uint8_t> ink;   // the same, 1: ink
    int width = 0;
    int height = 0;
    bool level = true;  // as the page's rows; else its columns
};

// Adds the rules along the rows of a plane that are dashed, dotted, or left in pieces of any size by a bad
// copy. However pale its pieces are, their row is darker than those above and below it.
void find_broken_rules(const InkPlane& plane, int min_length, std::vector<RuleSegment>& found);

}  // namespace lumora::preprocess
