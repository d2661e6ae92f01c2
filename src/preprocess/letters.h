#pragma once

#include <vector>

#include "base/geometry.h"
#include "base/image.h"

namespace lumora::preprocess {

// Boxes of the pieces of ink that may be letters, by their size on a page at some 150 dpi.
[[nodiscard]] std::vector<PixelRect> find_letters(const GrayImage& ink);

}  // namespace lumora::preprocess
