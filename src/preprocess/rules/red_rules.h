#pragma once

#include <optional>

#include "base/image.h"

namespace lumora::preprocess {

// Rules are drawn in red too, on invoices above all: straight and long, as no part of a seal is.
// The image with them in black, or nothing when there are none.
[[nodiscard]] std::optional<RgbImage> blacken_red_rules(const RgbImage& image);

}  // namespace lumora::preprocess
