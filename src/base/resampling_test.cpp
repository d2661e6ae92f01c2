#include "base/resampling.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora {
namespace {

TEST(Resampling, ASmallPixelIsTheMeanOfWhatItCovers) {
    RgbImage large = RgbImage::create(3, 2, 0).value(), small = RgbImage::create(2, 1).value();
    for (std::uint32_t y = 0; y < 2; ++y)
        std::ranges::copy(std::array<std::uint8_t, 9>{0, 30, 255, 90, 30, 255, 240, 30, 0},
                          large.row(y).begin());
    std::ranges::fill(large.row(1).subspan(1, 1), std::uint8_t{60});
    shrink_into(small, large);
    const std::array<std::uint8_t, 6> expected{30, 40, 255, 190, 30, 85};
    EXPECT_TRUE(std::ranges::equal(small.row(0), expected));
}

}  // namespace
}  // namespace lumora
