#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <concepts>
#include <cstddef>
#include <limits>
#include <vector>

namespace lumora {

// Converts like a saturating cast: NaN gives 0, values out of range the nearest end.
template <std::integral To, std::floating_point From>
[[nodiscard]] constexpr To to_integer(From value) {
    if (value != value) return 0;
    // The largest value of a wide type rounds up to a power of two as a float, hence >=.
    if (value >= static_cast<From>(std::numeric_limits<To>::max())) return std::numeric_limits<To>::max();
    if (value <= static_cast<From>(std::numeric_limits<To>::min())) return std::numeric_limits<To>::min();
    return static_cast<To>(value);
}

// std::clamp that is defined for low > high: low wins.
template <typename T>
[[nodiscard]] constexpr T clamp_to(T value, T low, T high) {
    return std::max(low, std::min(value, high));
}

// The order of all floats, NaN included, for sorting.
struct TotalOrder {
    bool operator()(float a, float b) const { return std::strong_order(a, b) < 0; }
};

// The value that `share` (0 to 1) of all values do not exceed; 0 when there are none.
template <typename T>
[[nodiscard]] T percentile(std::vector<T> values, double share) {
    if (values.empty()) return T{};
    const auto last = static_cast<double>(values.size() - 1);
    const auto at = values.begin() + static_cast<std::ptrdiff_t>(share * last + 0.5);
    std::nth_element(values.begin(), at, values.end(), [](T a, T b) {
        if constexpr (std::floating_point<T>)
            return std::strong_order(a, b) < 0;
        else
            return a < b;
    });
    return *at;
}

}  // namespace lumora
