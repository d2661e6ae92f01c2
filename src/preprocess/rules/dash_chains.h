#pragma once

#include <cstdint>
#include <vector>

#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

// A stretch of ink in a row of pixels.
struct Run {
    int start = 0;
    int end = 0;           // one past the last pixel
    bool crossed = false;  // a rule of the other direction runs through it: its length tells nothing
    [[nodiscard]] int length() const { return end - start; }
};

struct InkPlane {
    const std::vector<std::uint8_t>& ink;  // width x height, 1: ink
    int width = 0;
    int height = 0;
};

// Adds the dashed and dotted rules among the short runs of row `y`: five or more alike, with gaps
// alike, over at least `min_length` pixels.
void find_dash_chains(const InkPlane& plane, const std::vector<Run>& runs, int y, int min_length,
                      std::vector<RuleSegment>& found);

// The same for dots of a pixel or two, as pages of 200 dpi show them.
void find_fine_dots(const InkPlane& plane, int y, int min_length, std::vector<RuleSegment>& found);

}  // namespace lumora::preprocess
