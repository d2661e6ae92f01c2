#pragma once

#include "base/image.h"
#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

// Paints over the dotted and dashed rules of tables, which a reader of text takes for letters. Dots to write
// on stay: no rules cross them. Gives whether there were any.
bool erase_broken_grid(GrayImage& picture, const DrawnRules& rules);

}  // namespace lumora::preprocess
