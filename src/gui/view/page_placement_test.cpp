#include "gui/view/page_placement.h"

#include <gtest/gtest.h>

namespace lumora::gui {
namespace {

TEST(PagePlacement, TurnsAndCropsThereAndBack) {
    struct Case {
        std::optional<SourceRect> crop;
        std::uint8_t turns;
        Point shown;
    };
    const Case cases[] = {
        // of the point (100, 50) on a page of 600 x 800
        {{}, 0, {100, 50}},
        {{}, 1, {750, 100}},
        {{}, 2, {500, 750}},
        {{}, 3, {50, 500}},
        {SourceRect{0.1f, 0, 1, 0.5f}, 0, {40, 50}},
        {SourceRect{0.1f, 0, 1, 0.5f}, 1, {350, 40}},
    };
    for (const Case& c : cases) {
        const PagePlacement placement({600, 800}, c.crop, c.turns);
        const Point shown = placement.to_shown(Point{100, 50});
        EXPECT_NEAR(shown.x, c.shown.x, 0.01) << int{c.turns};
        EXPECT_NEAR(shown.y, c.shown.y, 0.01) << int{c.turns};
        const Point back = placement.to_page(shown);
        EXPECT_NEAR(back.x, 100, 0.01);
        EXPECT_NEAR(back.y, 50, 0.01);
    }
    const PagePlacement on_sheet({600, 800}, {}, 1, {900, 600});
    EXPECT_EQ(on_sheet.page_on_sheet(), (Box{50, 0, 850, 600}));
    EXPECT_EQ(on_sheet.to_shown(Point{100, 50}), (Point{800, 100}));
    EXPECT_EQ(on_sheet.to_page(Point{800, 100}), (Point{100, 50}));
}

}  // namespace
}  // namespace lumora::gui
