#include "table/ruled/broken_sides.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "table/ruled/rule_filters.h"

namespace lumora::table {
namespace {

// A grid of four dashed rules, 60 pixels apart, with dashes down the columns in `columns`.
struct Drawn {
    static constexpr int width = 400, height = 300;
    std::vector<std::uint8_t> ink = std::vector<std::uint8_t>(std::size_t(width) * height);
    WiredRules rules{.ink = ink, .width = width, .height = height};

    Drawn() {
        for (const int y : {40, 100, 160, 220}) rules.horizontal.push_back({y, 20, 380, RuleKind::Dashed});
    }
    void draw(int x, int y0, int y1) {
        for (int y = y0; y < y1; ++y) ink[std::size_t(y) * width + x] = 1;
    }
};

TEST(BrokenSides, DashesNeedNotBeAlikeButReachFromRuleToRule) {
    Drawn page;
    for (const int y : {40, 100, 160}) {
        for (const int x : {20, 200}) {  // each cell begins with half a dash
            page.draw(x, y, y + 12);
            page.draw(x, y + 22, y + 48);
        }
        page.draw(300, y + 18, y + 42);  // stems of letters below each other
    }
    const std::vector<RuleSegment> sides = find_broken_sides(page.rules, {});
    const auto found = [&](int x) {
        return std::ranges::any_of(sides, [&](const RuleSegment& side) {
            return std::abs(side.pos - x) <= 1 && side.start == 40 && side.end == 220;
        });
    };
    EXPECT_TRUE(found(20));
    EXPECT_TRUE(found(200));
    EXPECT_FALSE(found(300));

    const std::vector<Box> texts = {{150, 50, 260, 90}, {150, 110, 260, 150}, {150, 170, 260, 210}};
    for (const RuleSegment& side : find_broken_sides(page.rules, texts))
        EXPECT_LT(side.pos, 100) << "text runs over it";
}

TEST(BrokenSides, FiguresBetweenDrawnRulesAreNone) {
    Drawn page;
    page.draw(300, 40, 220);
    EXPECT_EQ(find_broken_sides(page.rules, {}).empty(), false);
    WiredRules rules = page.rules;  // the tops of the figures
    for (const int y : {90, 150, 210}) rules.horizontal.push_back({y, 10, 390, RuleKind::Solid});
    EXPECT_TRUE(find_broken_sides(rules, {}).empty());

    const RuleSegment strokes{300, 40, 220, RuleKind::Dashed, 12};
    EXPECT_TRUE(is_real_vertical_rule(strokes, page.rules.horizontal, {}, 3));
    const std::vector<Box> figures = {{250, 42, 299, 80}, {250, 102, 299, 140}, {250, 162, 299, 200}};
    EXPECT_TRUE(is_real_vertical_rule(strokes, page.rules.horizontal, figures, 3)) << "a dotted grid";
    EXPECT_FALSE(is_real_vertical_rule(strokes, rules.horizontal, figures, 3));
}

}  // namespace
}  // namespace lumora::table
