#pragma once

#include <vector>

#include "base/image.h"
#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

// Long rules that cross several others.
struct Grid {
    std::vector<RuleSegment> horizontal;
    std::vector<RuleSegment> vertical;
    bool was_erased = false;  // some of them
};

// Paints over those that are dotted or dashed, which a reader of text takes for letters. Dots to write on
// stay: no rules cross them.
Grid erase_broken_grid(GrayImage& picture, const DrawnRules& rules);

}  // namespace lumora::preprocess
