#pragma once

#include <cstdint>
#include <vector>

#include "base/image.h"

namespace lumora::preprocess {

// Two planes of a page, row by row, in which its rules are sought. Letters are read in another ink, which
// keeps the mere edges of dark areas: tables with dark heads would lose cells there. Stamps and marks in red
// or pale colours are white in both, so that they give no rules.
struct InkMaskImage {
    std::vector<std::uint8_t> grey;
    int width = 0;
    int height = 0;
    std::vector<std::uint8_t> ink;  // 1: darker than the paper around it
};

[[nodiscard]] InkMaskImage build_red_ink_mask(const RgbImage& image);

// The same of a picture without colours.
[[nodiscard]] InkMaskImage build_ink_mask(const GrayImage& image);

}  // namespace lumora::preprocess
