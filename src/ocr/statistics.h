#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace lumora::ocr {

// The value that `share` (0 to 1) of all values do not exceed; 0 when there are none.
template <typename T>
[[nodiscard]] T percentile(std::vector<T> values, double share) {
    if (values.empty()) return T{};
    const auto at =
        values.begin() + static_cast<std::ptrdiff_t>(share * static_cast<double>(values.size() - 1) + 0.5);
    std::nth_element(values.begin(), at, values.end());
    return *at;
}

}  // namespace lumora::ocr
