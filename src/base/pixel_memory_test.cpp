#include "base/pixel_memory.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora {
namespace {

TEST(PixelMemory, TakesWhatWasGivenBackAndNeverOnePieceTwice) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "there every piece comes from the usual store";
#endif
    constexpr std::size_t page = 26'000'000;
    keep_idle_pixel_bytes(2 * page + (8 << 20));
    const std::uint8_t* first = nullptr;
    {
        const PixelBytes a = take_pixel_bytes(page), b = take_pixel_bytes(page);
        ASSERT_NE(a.get(), b.get());
        std::fill_n(a.get(), page, std::uint8_t{1});
        std::fill_n(b.get(), page, std::uint8_t{2});
        EXPECT_EQ(a[page - 1], 1);
        first = a.get();  // given back last
    }
    const PixelBytes small = take_pixel_bytes(page / 3), again = take_pixel_bytes(page - 1'000'000);
    EXPECT_NE(small.get(), first) << "most of it would lie idle";
    EXPECT_EQ(again.get(), first);
    EXPECT_NE(take_pixel_bytes(page).get(), first);
    keep_idle_pixel_bytes(0);
    const PixelBytes fresh = take_pixel_bytes(page);
    EXPECT_EQ(fresh[page / 2], 0) << "from the system";
}

}  // namespace
}  // namespace lumora
