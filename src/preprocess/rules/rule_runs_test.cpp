#include "preprocess/rules/rule_runs.h"

#include <gtest/gtest.h>

namespace lumora::preprocess {
namespace {

TEST(RuleRuns, AreNoSmallLettersThatTouch) {
    constexpr int width = 400, height = 60, length = 60;
    std::vector<std::uint8_t> ink(width * height);
    const auto fill = [&](int x0, int y0, int x1, int y1) {
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x) ink[y * width + x] = 1;
    };
    fill(50, 20, 350, 22);  // a rule, on which letters stand
    for (int x = 50; x < 350; x += 7) fill(x, 12, x + 3, 20);
    for (int x = 50; x < 350; x += 7) fill(x, 36, x + 3, 45);  // letters blurred into one another
    fill(50, 40, 350, 41);
    const std::vector<RuleSegment> rules = find_rules_in_rows(ink, width, height, length);
    ASSERT_EQ(rules.size(), 2u);
    EXPECT_EQ(rules[1].pos, 21);
}

// The ink of a coloured cell has holes where its colour is pale.
TEST(RuleRuns, ACoatOfColourHasRulesAtItsEdgesOnly) {
    constexpr int width = 400, height = 100, length = 60, top = 20, bottom = 80;
    std::vector<std::uint8_t> ink(width * height);
    for (int y = top; y < bottom; ++y)
        for (int x = 50; x < 350; ++x) ink[y * width + x] = y % 10 == 0 || (x * 7 + y * 13) % 11 != 0;
    for (const RuleSegment& rule : find_rules_in_rows(ink, width, height, length, {}, 5))
        EXPECT_TRUE(rule.pos <= top + 5 || rule.pos >= bottom - 6) << rule.pos;
}

}  // namespace
}  // namespace lumora::preprocess
