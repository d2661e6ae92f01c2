#include "preprocess/rules/colored_ink.h"

#include <gtest/gtest.h>

#include "store/page_drawer.h"

namespace lumora::preprocess {
namespace {

TEST(RedCleanup, TakesOnlyWhatTheProcessingCleaned) {
    testing::PageDrawer raw(4, 1), clean(4, 1);
    raw.fill(0, 0, 2, 1, {200, 60, 60}).fill(2, 0, 3, 1, {50, 50, 50});
    clean.fill(1, 0, 2, 1, {200, 60, 60});
    const auto result = replace_red_pixels_from_processed(raw.image(), clean.image());
    ASSERT_TRUE(result);
    EXPECT_EQ(result->bytes()[0], 255);
    EXPECT_EQ(result->bytes()[3], 200);
    EXPECT_EQ(result->bytes()[6], 50);
    EXPECT_FALSE(replace_red_pixels_from_processed(raw.image(), testing::PageDrawer(3, 1).image()));
    EXPECT_FALSE(replace_red_pixels_from_processed(raw.image(), raw.image()));
}

}  // namespace
}  // namespace lumora::preprocess
