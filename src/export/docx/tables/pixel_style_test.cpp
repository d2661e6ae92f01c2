#include "export/docx/tables/pixel_style.h"

#include <gtest/gtest.h>

#include "store/page_drawer.h"

namespace lumora::docx {
namespace {

using testing::Color;
using testing::PageDrawer;

CellPixelStyle style_of(const PageDrawer& page, Box cell) {
    return detect_table_pixel_rules(page.image(), preprocess::build_red_ink_mask(page.image()),
                                    {.polygon = box_polygon(cell)});
}

TEST(PixelStyle, TellsTheRulesOfEachEdge) {
    PageDrawer page(600, 400);
    page.fill(100, 100, 500, 101, testing::black).fill(100, 297, 500, 303, testing::black);
    for (int y = 100; y < 300; y += 18) page.fill(100, y, 102, y + 10, testing::black);
    for (int y = 100; y < 300; y += 6) page.fill(500, y, 502, y + 2, testing::black);
    const CellPixelStyle style = style_of(page, {100, 100, 500, 300});
    EXPECT_EQ(style.shading, std::nullopt);
    EXPECT_EQ(style.top, EdgeRuleStyle::Thin);
    EXPECT_EQ(style.bottom, EdgeRuleStyle::Thick);
    EXPECT_EQ(style.left, EdgeRuleStyle::Dashed);
    EXPECT_EQ(style.right, EdgeRuleStyle::Dotted);
    for (int x = 110, step = 5; x < 490; x += step, step = step * 7 % 31 + 3)
        page.fill(x, 200, x + step / 2, 202, testing::black);
    EXPECT_EQ(style_of(page, {100, 100, 500, 200}).bottom, EdgeRuleStyle::Broken);
    for (int x = 200; x < 400; x += 12) page.fill(x, 140, x + 5, 160, testing::black);
    EXPECT_EQ(style_of(page, {200, 150, 400, 250}).top, EdgeRuleStyle::None) << "letters";
    EXPECT_EQ(style_of(page, {200, 163, 400, 250}).top, EdgeRuleStyle::None) << "the feet of letters";
}

TEST(PixelStyle, ADarkPageHasNoRules) {
    PageDrawer page(600, 400);
    page.fill(0, 0, 600, 400, {66, 24, 28}).fill(100, 297, 500, 303, {230, 220, 200});
    const CellPixelStyle style = style_of(page, {100, 100, 500, 300});
    EXPECT_EQ(style.top, EdgeRuleStyle::None);
    EXPECT_EQ(style.left, EdgeRuleStyle::None);
}

TEST(PixelStyle, TellsTheShadeOfTheBackground) {
    const std::pair<Color, std::optional<std::string>> cases[] = {{{217, 217, 217}, "D9D9D9"},
                                                                  {{237, 237, 237}, "EDEDED"},
                                                                  {{238, 238, 238}, std::nullopt},
                                                                  {{255, 255, 200}, "FFFFC8"}};
    for (const auto& [color, expected] : cases) {
        PageDrawer page(300, 200);
        page.fill(0, 0, 300, 200, color).fill(120, 90, 180, 110, testing::black);
        EXPECT_EQ(style_of(page, {50, 50, 250, 150}).shading, expected);
    }
}

TEST(PixelStyle, TakesGreyPaperForWhite) {
    PageDrawer page(600, 400);
    page.fill(0, 0, 600, 400, {228, 226, 220}).fill(50, 50, 250, 150, {194, 192, 187});
    const PaperColor paper = measure_paper_color(page.image());
    const auto shade_at = [&](Box cell) {
        return detect_table_pixel_rules(page.image(), preprocess::build_red_ink_mask(page.image()),
                                        {.polygon = box_polygon(cell)}, paper)
            .shading;
    };
    EXPECT_EQ(shade_at({300, 50, 500, 150}), std::nullopt);
    EXPECT_EQ(shade_at({50, 50, 250, 150}), "D8D8D8");
}

TEST(PixelStyle, TheNoiseOfADarkPageIsNoShade) {
    PageDrawer page(600, 400);
    page.fill(0, 0, 600, 400, {20, 20, 20}).fill(50, 50, 250, 150, {17, 18, 20});
    EXPECT_EQ(detect_table_pixel_rules(page.image(), preprocess::build_red_ink_mask(page.image()),
                                       {.polygon = box_polygon({50, 50, 250, 150})},
                                       measure_paper_color(page.image()))
                  .shading,
              std::nullopt);
}

TEST(PixelStyle, RefusesAMaskOfAnotherPage) {
    const PageDrawer page(300, 200), other(100, 100);
    EXPECT_EQ(detect_table_pixel_rules(page.image(), preprocess::build_red_ink_mask(other.image()),
                                       {.polygon = box_polygon({50, 50, 250, 150})}),
              CellPixelStyle{});
}

}  // namespace
}  // namespace lumora::docx
