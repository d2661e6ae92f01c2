#pragma once

#include <vector>

#include "base/geometry.h"
#include "base/image.h"

namespace lumora::preprocess {

// Boxes of the pieces of ink that may be letters, by their size on a page at some 150 dpi.
[[nodiscard]] std::vector<PixelRect> find_letters(const GrayImage& ink);

// The ink of a page's sketch, and the letters in it.
struct PagePrint {
    GrayImage ink;
    std::vector<PixelRect> letters;

    explicit PagePrint(const GrayImage& sketch);
};

}  // namespace lumora::preprocess
