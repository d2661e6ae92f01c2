#pragma once

#include "base/image.h"

namespace lumora::preprocess {

// Black text on white paper, by the light and the contrast around each pixel (Sauvola's threshold
// with a window of 31 pixels and k = 0.25).
void binarize_adaptively(RgbImage& image);

}  // namespace lumora::preprocess
