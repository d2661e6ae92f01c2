#pragma once

#include <optional>

#include "base/image.h"

namespace lumora::preprocess {

// The raw page with its red marks as the processed page shows them (without the seal).
// None when there is nothing to replace or the sizes differ.
[[nodiscard]] std::optional<RgbImage> replace_red_pixels_from_processed(const RgbImage& oriented_image,
                                                                        const RgbImage& processed_image);

}  // namespace lumora::preprocess
