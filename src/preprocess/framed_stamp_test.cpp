#include "preprocess/framed_stamp.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "preprocess/page_test.h"

namespace lumora::preprocess {
namespace {

using namespace test;

// Turned about its middle.
void draw_frame(RgbImage& page, Point middle, float width, float height, float degrees, Color color = 0) {
    const float angle = degrees * std::numbers::pi_v<float> / 180;
    const auto corner = [&](float x, float y) {
        return Point{middle.x + x * std::cos(angle) - y * std::sin(angle),
                     middle.y + x * std::sin(angle) + y * std::cos(angle)};
    };
    const Polygon p{corner(-width / 2, -height / 2), corner(width / 2, -height / 2),
                    corner(width / 2, height / 2), corner(-width / 2, height / 2)};
    for (std::size_t i = 0; i < 4; ++i) {
        const Point from = p[i], to = p[(i + 1) % 4];
        draw_line(page, static_cast<int>(from.x), static_cast<int>(from.y), static_cast<int>(to.x),
                  static_cast<int>(to.y), 3, color);
    }
}

TEST(DrawnFrames, TellHowTheyLieOnThePage) {
    struct Case {
        const char* name;
        float degrees;
    };
    for (const Case& c : {Case{"stamp", 2.5f}, Case{"stamp the other way", -4}, Case{"printed box", 0}}) {
        SCOPED_TRACE(c.name);
        RgbImage page = white_page();
        write_prose(page, 700);
        draw_frame(page, {400, 400}, 300, 180, c.degrees);
        const std::vector<DrawnFrame> frames = find_drawn_frames(to_gray(page));
        ASSERT_EQ(frames.size(), 1u);
        EXPECT_NEAR(frames[0].angle, c.degrees, 0.2);
        EXPECT_NEAR(polygon_center(frames[0].corners).x, 400, 3);
        EXPECT_NEAR(polygon_center(frames[0].corners).y, 400, 3);
    }
}

TEST(DrawnFrames, OfWornInkAreFound) {
    RgbImage page = white_page();
    draw_frame(page, {400, 400}, 300, 180, 2);
    for (int i = 0; i < 6; ++i) fill(page, 270 + 50 * i, 280, 14, 240, 0xffffff);
    EXPECT_EQ(find_drawn_frames(to_gray(page)).size(), 1u);
    fill(page, 200, 250, 150, 300, 0xffffff);  // half of it is gone
    EXPECT_TRUE(find_drawn_frames(to_gray(page)).empty());
}

TEST(DrawnFrames, ACodeIsNone) {
    RgbImage page = white_page();
    draw_frame(page, {400, 400}, 300, 180, 3);
    for (int i = 0; i < 48; ++i)
        fill(page, 270 + 40 * (i % 6) + 20 * (i / 6 % 2), 325 + 18 * (i / 6), 20, 18, 0);
    EXPECT_TRUE(find_drawn_frames(to_gray(page)).empty());
}

TEST(FramedStamp, LeavesThePageAsItWas) {
    struct Case {
        const char* name;
        Color ink;
    };
    for (const Case& c : {Case{"black", 0}, Case{"blue", 0x2846a0}}) {
        SCOPED_TRACE(c.name);
        RgbImage page = white_page(2480, 3508);
        write_prose(page, 1500, 3000);
        write(page, "Noi dung cong van", 1010, 810, 34, 5);  // begins below the stamp's right edge
        const double text = darkness(page, 1000, 760, 500, 60);
        draw_frame(page, {780, 800}, 560, 330, 2, c.ink);
        write(page, "CONG VAN DEN", 560, 740, 40, 6, c.ink);
        PagePicture picture(std::move(page));
        const std::vector<DrawnFrame> frames = find_drawn_frames(picture.gray);
        ASSERT_EQ(frames.size(), 1u);
        const FramedStamp stamp(picture, frames[0]);
        stamp.lift_from(picture);
        EXPECT_LT(darkness(picture.color(), 400, 550, 580, 500), 0.3);
        EXPECT_NEAR(darkness(picture.color(), 1000, 760, 500, 60), text, 0.08 * text);
        EXPECT_NEAR(stamp.text().width(), 560, 8);
        EXPECT_NEAR(stamp.to_page({280, 165}).x, 780, 4);
    }
}

}  // namespace
}  // namespace lumora::preprocess
