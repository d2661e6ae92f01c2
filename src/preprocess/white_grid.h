#pragma once

#include "base/image.h"
#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

// Adds the white rules that part the tinted cells of a table, and the edges of the tint around them.
void find_white_grids(const GrayImage& page, DrawnRules& rules);

}  // namespace lumora::preprocess
