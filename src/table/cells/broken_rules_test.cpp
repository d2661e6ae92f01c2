#include "table/cells/broken_rules.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora::table {
namespace {

RgbImage draw_grid(int dash, int gap) {
    RgbImage page = *RgbImage::create(300, 200);
    std::ranges::fill(page.bytes(), std::uint8_t(255));
    const auto dot = [&](int x, int y) { std::ranges::fill(page.row(y).subspan(3 * x, 3), std::uint8_t(0)); };
    for (int i = 0; i < 200; ++i) {
        if (i % (dash + gap) >= dash) continue;
        for (const int at : {20, 90, 160})
            for (int thick = 0; thick < 3; ++thick) {
                if (i < 140) dot(at + thick, 20 + i);
                if (i < 140) dot(20 + i, at + thick);
            }
    }
    for (int y = 40; y < 70; ++y)
        for (int x = 40; x < 50; ++x) dot(x, y);  // a letter
    return page;
}

Table grid() {
    Table table{.polygon = box_polygon({20, 20, 160, 160}), .rows = 2, .cols = 2};
    for (const float y : {20.0f, 90.0f})
        for (const float x : {20.0f, 90.0f})
            table.cells.push_back({.polygon = box_polygon({x, y, x + 70, y + 70})});
    return table;
}

TEST(BrokenRules, AreToldFromWholeOnesAndErasedWithoutTheLetters) {
    EXPECT_FALSE(has_broken_rules(draw_grid(200, 0), grid()));
    const RgbImage dashed = draw_grid(8, 6);
    ASSERT_TRUE(has_broken_rules(dashed, grid()));
    const RgbImage erased = erase_cell_sides(dashed, grid());
    EXPECT_EQ(erased.row(21)[3 * 23], 255);
    EXPECT_EQ(erased.row(100)[3 * 91], 255);
    EXPECT_EQ(erased.row(50)[3 * 45], 0);
}

}  // namespace
}  // namespace lumora::table
