#pragma once

#include <ranges>
#include <vector>

#include "base/numbers.h"

namespace lumora {

// The measure that `share` (0 to 1) of all items do not exceed; 0 when there are none.
template <std::ranges::forward_range Items, typename Measure>
[[nodiscard]] auto percentile_of(const Items& items, double share, Measure measure) {
    const auto measures = std::views::transform(items, measure);
    return percentile(std::vector(measures.begin(), measures.end()), share);
}

}  // namespace lumora
