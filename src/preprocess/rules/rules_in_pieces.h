#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

// A stretch of ink in a row of pixels.
struct Run {
    int start = 0;
    int end = 0;  // one past the last pixel
    [[nodiscard]] int length() const { return end - start; }
};

struct InkPlane {
    std::span<const std::uint8_t> ink;  // width x height, 1: ink
    int width = 0;
    int height = 0;
};

// Adds the rules along the rows of a plane that are dashed, dotted, or left in pieces of any size by a bad
// copy: thin ink at one height, again and again, with none above or below it, as there is around letters.
void find_broken_rules(const InkPlane& plane, int min_length, std::vector<RuleSegment>& found);

}  // namespace lumora::preprocess
