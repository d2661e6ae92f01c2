#pragma once

namespace lumora::preprocess {

// The ink of red seals, pens and titles.
[[nodiscard]] constexpr bool is_red_ink(int red, int green, int blue) {
    return red > 80 && red - green > 22 && red - blue > 22;
}

}  // namespace lumora::preprocess
