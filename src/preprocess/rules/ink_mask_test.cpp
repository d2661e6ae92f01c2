#include "preprocess/rules/ink_mask.h"

#include <gtest/gtest.h>

#include "store/page_drawer.h"

namespace lumora::preprocess {
namespace {

TEST(InkMask, WhitensColouredMarksAndKeepsInk) {
    struct Case {
        testing::Color color;
        int grey;
        int ink;
    };
    const Case cases[] = {
        {{0, 0, 0}, 0, 1},         {{200, 40, 40}, 255, 0},   {{110, 60, 60}, 255, 0},
        {{100, 70, 75}, 79, 1},    {{170, 200, 230}, 194, 0}, {{30, 40, 150}, 49, 1},
        {{150, 140, 140}, 142, 1}, {{160, 140, 145}, 255, 0},
    };
    for (const Case& c : cases) {
        testing::PageDrawer page(20, 20);
        page.fill(0, 0, 20, 20, c.color);
        const InkMaskImage mask = build_red_ink_mask(page.image());
        SCOPED_TRACE(int{c.color.r});
        EXPECT_EQ(mask.grey[210], c.grey);
        EXPECT_EQ(mask.ink[210], c.ink);
    }
}

TEST(InkMask, BlurredEdgeBelongsToTheRedMark) {
    testing::PageDrawer page(40, 40);
    page.fill(10, 10, 20, 20, {200, 40, 40}).fill(20, 10, 25, 20, {150, 140, 140});
    const InkMaskImage mask = build_red_ink_mask(page.image());
    EXPECT_EQ(mask.grey[15 * 40 + 21], 255);
    EXPECT_EQ(mask.grey[15 * 40 + 22], 142);
}

TEST(InkMask, AThinBlueRuleIsInkHoweverBlurred) {
    testing::PageDrawer page(100, 100);
    page.fill(0, 50, 100, 52, {147, 179, 205});
    EXPECT_EQ(build_red_ink_mask(page.image()).ink[50 * 100 + 50], 1);
}

TEST(InkMask, GreyCountsAsInkOnBrightPaperOnly) {
    for (const auto& [paper, ink] : {std::pair{230, 1}, std::pair{215, 0}}) {
        const auto p = static_cast<std::uint8_t>(paper);
        testing::PageDrawer page(100, 100);
        page.fill(0, 0, 100, 100, {p, p, p}).fill(50, 50, 51, 51, {200, 200, 200});
        EXPECT_EQ(build_red_ink_mask(page.image()).ink[50 * 100 + 50], ink);
    }
}

}  // namespace
}  // namespace lumora::preprocess
