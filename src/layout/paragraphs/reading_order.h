#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "base/geometry.h"

namespace lumora::layout {

// The order in which a person reads the boxes of a page: columns from left to right, each
// from top to bottom, with full-width lines above and below them in their place. Gives
// positions in `boxes`.
[[nodiscard]] std::vector<std::size_t> compute_reading_order_all(std::span<const Box> boxes);

}  // namespace lumora::layout
