#include "layout/regions/layout_model.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace lumora::layout {
namespace {

void fill(RgbImage& image, int x0, int y0, int x1, int y1, std::uint8_t level) {
    for (int y = y0; y < y1; ++y)
        std::ranges::fill(
            image.row(static_cast<std::uint32_t>(y))
                .subspan(static_cast<std::size_t>(3 * x0), static_cast<std::size_t>(3 * (x1 - x0))),
            level);
}

}  // namespace

TEST(LayoutModel, FindsATableInPagePixels) {
    const auto model = load_layout_model();
    ASSERT_TRUE(model) << model.error().with_causes();
    RgbImage page = *RgbImage::create(1240, 1754);
    // A grid of five columns with a word in every cell.
    for (int row = 0; row <= 10; ++row) fill(page, 120, 500 + 60 * row, 1120, 503 + 60 * row, 0);
    for (int column = 0; column <= 5; ++column)
        fill(page, 120 + 200 * column, 500, 123 + 200 * column, 1103, 0);
    for (int row = 0; row < 10; ++row)
        for (int column = 0; column < 5; ++column)
            for (int letter = 0; letter < 8; ++letter) {
                const int x = 150 + 200 * column + 14 * letter, y = 520 + 60 * row;
                fill(page, x, y, x + 9, y + 18, 40);
                fill(page, x + 3, y + 4, x + 6, y + 18, 255);
            }
    const auto regions = detect_layout_regions(*model, std::move(page));
    ASSERT_TRUE(regions) << regions.error().with_causes();
    const auto table = std::ranges::find(*regions, LayoutRole::Table, &LayoutRegion::role);
    ASSERT_NE(table, regions->end());
    const Box box = polygon_box(table->polygon);
    EXPECT_NEAR(box.x0, 120, 25);
    EXPECT_NEAR(box.y0, 500, 25);
    EXPECT_NEAR(box.x1, 1122, 25);
    EXPECT_NEAR(box.y1, 1103, 25);

    EXPECT_TRUE(detect_layout_regions(*model, *RgbImage::create(49, 500))->empty());
}

}  // namespace lumora::layout
