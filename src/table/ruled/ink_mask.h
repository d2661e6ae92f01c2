#pragma once

#include <cstdint>
#include <vector>

#include "base/image.h"

namespace lumora::table {

// Two planes of a page, row by row. Stamps and marks in red or pale colours are white in
// both, so that they give no rules.
struct InkMaskImage {
    std::vector<std::uint8_t> grey;
    int width = 0;
    int height = 0;
    std::vector<std::uint8_t> ink;  // 1: darker than the paper around it
};

[[nodiscard]] InkMaskImage build_red_ink_mask(const RgbImage& image);

}  // namespace lumora::table
