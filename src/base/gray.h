#pragma once

#include "base/image.h"

namespace lumora {

// Whether red, green and blue are the same in every pixel, as in most scans.
[[nodiscard]] bool is_gray(const RgbImage& image);

}  // namespace lumora
