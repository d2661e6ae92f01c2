#include "gui/view/region_frame.h"

#include <gtest/gtest.h>

namespace lumora::gui {
namespace {

TEST(RegionFrame, FollowsTheGripWithinThePage) {
    const Box page{0, 0, 100, 100}, frame{20, 20, 60, 40};
    struct Case {
        const char* name;
        Point press, distance;
        Box expected;
    };
    for (const auto& c : {Case{"left edge", {21, 30}, {-5, 9}, {15, 20, 60, 40}},
                          {"corner, past the opposite one", {60, 40}, {-90, -90}, {20, 20, 24, 24}},
                          {"all of it, against the edge", {40, 30}, {90, -9}, {60, 11, 100, 31}},
                          {"beyond the page", {60, 30}, {90, 0}, {20, 20, 100, 40}}}) {
        SCOPED_TRACE(c.name);
        const auto grip = grip_at(frame, c.press, 5);
        ASSERT_TRUE(grip);
        EXPECT_EQ(drag_grip(frame, *grip, c.distance, page), c.expected);
    }
    EXPECT_FALSE(grip_at(frame, {10, 30}, 5));
}

}  // namespace
}  // namespace lumora::gui
