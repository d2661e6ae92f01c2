#include "store/page_slots.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(PageSlots, FollowARectangleThroughCropAndTurns) {
    const SourceRect quarter{0, 0, 0.5f, 0.5f};
    const struct {
        SourceRect rect;
        std::uint8_t turns;
        std::optional<SourceRect> crop;
        std::optional<NormRect> expected;
    } cases[] = {
        {quarter, 0, {}, NormRect{0, 0, 0.5f, 0.5f}},
        {quarter, 1, {}, NormRect{0.5f, 0, 1, 0.5f}},
        {quarter, 2, {}, NormRect{0.5f, 0.5f, 1, 1}},
        {quarter, 7, {}, NormRect{0, 0.5f, 0.5f, 1}},
        {{0.6f, 0.2f, 0.8f, 0.4f}, 0, SourceRect{0.5f, 0, 1, 1}, NormRect{0.2f, 0.2f, 0.6f, 0.4f}},
        {{0.1f, 0, 0.2f, 1}, 2, SourceRect{0, 0, 0.5f, 1}, NormRect{0.6f, 0, 0.8f, 1}},
        {{0.1f, 0.2f, 0.3f, 0.4f}, 0, SourceRect{0.5f, 0, 1, 1}, std::nullopt},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto shown = rotate_normalized_rect(c.rect, c.turns, c.crop);
        ASSERT_EQ(shown.has_value(), c.expected.has_value());
        if (!shown) continue;
        EXPECT_NEAR(shown->x0, c.expected->x0, 1e-5);
        EXPECT_NEAR(shown->y0, c.expected->y0, 1e-5);
        EXPECT_NEAR(shown->x1, c.expected->x1, 1e-5);
        EXPECT_NEAR(shown->y1, c.expected->y1, 1e-5);
    }
}

}  // namespace
}  // namespace lumora
