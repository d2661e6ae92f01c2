#include "table/ruled/rule_filters.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora::table {
namespace {

// Hyphens or figures 0 in a row: between the texts only the table's own rules are inked.
TEST(RuleFilters, StrokesOfTextsAreDroppedAndDotsBelowTextKept) {
    constexpr int width = 800, height = 240;
    std::vector<std::uint8_t> ink(std::size_t{width} * height);
    const auto fill = [&](int x0, int y0, int x1, int y1) {
        for (int y = y0; y < y1; ++y) std::fill(&ink[y * width + x0], &ink[y * width + x1], 1);
    };
    WiredRules rules{.ink = ink,
                     .horizontal = {{60, 100, 700, RuleKind::Broken}, {160, 100, 700, RuleKind::Broken}},
                     .width = width,
                     .height = height};
    std::vector<Box> texts = {{100, 140, 400, 162}};
    for (int x = 100; x < 700; x += 30) {
        fill(x, 60, x + 20, 62);
        texts.push_back({x + 0.f, 50, x + 20.f, 70});
        fill(x + 24, 40, x + 26, 80);
        rules.vertical.push_back({x + 25, 40, 80});
    }
    for (int x = 100; x < 700; x += 5) fill(x, 160, x + 2, 162);
    drop_rows_of_letters(rules, texts);
    ASSERT_EQ(rules.horizontal.size(), 1u);
    EXPECT_EQ(rules.horizontal[0].pos, 160);
}

}  // namespace
}  // namespace lumora::table
