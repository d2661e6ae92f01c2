/*
 * Checks scaling, turning and the model tensor on pictures painted pixel by pixel, with results
 * that can be worked out by hand. The tests share three helpers: one makes a blank page, one sets
 * a pixel and one reads it back as integers. Marks of a known place show where a turn has moved
 * the page, and sizes show whether the canvas grew.
 */
#include "preprocess/transform.h"

#include <gtest/gtest.h>

#include <cmath>

namespace lumora::preprocess {
namespace {

// The tests count on create to fill the page with 255, since they also compare pixels that were
// not painted.
RgbImage white(std::uint32_t width, std::uint32_t height) {
    return std::move(*RgbImage::create(width, height));
}

void paint(RgbImage& image, std::uint32_t x, std::uint32_t y, std::array<std::uint8_t, 3> color) {
    std::ranges::copy(color, image.row(y).begin() + 3 * x);
}

std::array<int, 3> pixel(const RgbImage& image, std::uint32_t x, std::uint32_t y) {
    const auto row = image.row(y);
    return {row[3 * x], row[3 * x + 1], row[3 * x + 2]};
}

// Bytes for painting, and integers below for comparing with what pixel returns.
constexpr std::array<std::uint8_t, 3> red = {255, 0, 0};
constexpr std::array<int, 3> red_pixel = {255, 0, 0};

TEST(Resize, ShrinkingKeepsThinStrokes) {
    RgbImage page = white(1000, 800);
    // Column 503 falls into the small column 50, which covers 500 to 509, so a tenth of 255 is
    // left there: 25.5.
    for (std::uint32_t y = 0; y < 800; ++y) paint(page, 503, y, {0, 0, 0});
    for (const auto filter : {ResizeFilter::Bilinear, ResizeFilter::CatmullRom, ResizeFilter::Lanczos3}) {
        const RgbImage small = resize_rgb_image(page, 100, 50, filter);
        // Summed over the whole row, so that a filter may spread the ink to neighbours without
        // failing.
        float ink = 0;
        for (std::uint32_t x = 0; x < 100; ++x) ink += static_cast<float>(255 - pixel(small, x, 20)[0]);
        EXPECT_NEAR(ink, 25.5f, 6) << "a tenth of a black column";
    }
}

TEST(Resize, EnlargingInterpolates) {
    RgbImage step = white(2, 1);
    paint(step, 0, 0, {0, 100, 0});
    const RgbImage wide = resize_rgb_image(step, 4, 3);
    EXPECT_EQ(pixel(wide, 0, 0), (std::array{0, 100, 0}));
    EXPECT_EQ(pixel(wide, 1, 1), (std::array{64, 139, 64}));
    EXPECT_EQ(pixel(wide, 2, 2), (std::array{191, 216, 191}));
    EXPECT_EQ(pixel(wide, 3, 2), (std::array{255, 255, 255}));
}

TEST(Rotate, PointsFindBackToTheRawPage) {
    RgbImage page = white(400, 300);
    for (std::uint32_t y = 50; y < 54; ++y)
        for (std::uint32_t x = 320; x < 324; ++x) paint(page, x, y, red);
    for (const int rotation : {0, 90, 180, 270})
        for (const float skew : {0.0f, 4.0f}) {
            // The clone is a temporary, so this runs the overload that moves, including its
            // shortcut for no turn at all.
            const RgbImage turned = apply_page_rotation_and_skew(page.clone(), rotation, skew);
            // Ends up as the last reddish pixel in reading order, not the middle of the mark; the
            // tolerance of 3 covers that. Green tells red from white, and below 60 leaves out pale
            // blends at the rim.
            Point mark;
            for (std::uint32_t y = 0; y < turned.height(); ++y)
                for (std::uint32_t x = 0; x < turned.width(); ++x)
                    if (pixel(turned, x, y)[1] < 60) mark = {static_cast<float>(x), static_cast<float>(y)};
            const Point raw =
                raw_page_point(mark, {turned.width(), turned.height()}, {400, 300}, rotation, skew);
            EXPECT_NEAR(raw.x, 322, 3);
            EXPECT_NEAR(raw.y, 52, 3);
        }
}

TEST(Rotate, RightAnglesTurnClockwise) {
    RgbImage page = white(5, 3);
    paint(page, 0, 0, red);
    struct Case {
        int degrees;
        std::uint32_t width, height, x, y;
    };
    // Follows the top left pixel of a 5 by 3 page. -90 must act as 270 and 450 as 90, while 360
    // and 45 leave the page as it is.
    for (const Case& c : {Case{90, 3, 5, 2, 0},
                          {180, 5, 3, 4, 2},
                          {270, 3, 5, 0, 4},
                          {-90, 3, 5, 0, 4},
                          {450, 3, 5, 2, 0},
                          {360, 5, 3, 0, 0},
                          {45, 5, 3, 0, 0}}) {
        SCOPED_TRACE(c.degrees);
        const RgbImage turned = rotate_image_by_right_angle(page, c.degrees);
        EXPECT_EQ(turned.width(), c.width);
        EXPECT_EQ(turned.height(), c.height);
        EXPECT_EQ(pixel(turned, c.x, c.y), red_pixel);
    }
}

TEST(Rotate, FreeAnglesTurnClockwiseAndKeepTheWholePage) {
    RgbImage page = white(400, 200);
    for (std::uint32_t y = 0; y < 20; ++y)
        for (std::uint32_t x = 380; x < 400; ++x) paint(page, x, y, red);  // top right corner
    // The canvas becomes 447 by 374, from 346.4 + 100 and 200 + 173.2. The marked corner lands
    // near row 400 * sin(30°) = 200, and looking 8 pixels in from the edge stays within the mark.
    const RgbImage turned = rotate_image_by_angle(page, 30);
    EXPECT_EQ(turned.width(), std::ceil(400 * std::cos(M_PI / 6) + 100));
    EXPECT_EQ(turned.height(), std::ceil(200 + 200 * std::cos(M_PI / 6)));
    // The corner goes to the right edge, at the height that the long side gained.
    EXPECT_EQ(pixel(turned, turned.width() - 8, 200), red_pixel);
    EXPECT_EQ(pixel(turned, 0, 0), (std::array{255, 255, 255}));
    // The cosine of 90 degrees comes out slightly above 0, which would round the width up to 201
    // without the small allowance.
    EXPECT_EQ(rotate_image_by_angle(page, 90).width(), 200u);

    const RgbImage large = white(5000, 8000);  // the enlarged canvas would pass the limit
    // Two degrees would need 5277 by 8170, so the old size is kept instead.
    EXPECT_EQ(rotate_image_by_angle(large, 2).width(), 5000u);
}

TEST(Rotate, GreyPagesTurnLikeColouredOnes) {
    RgbImage gray = white(120, 280);
    for (std::uint32_t y = 0; y < 280; ++y)
        for (std::uint32_t x = 0; x < 120; ++x) {
            // An uneven pattern, so that a shift by one pixel or a wrong weight shows up.
            const auto level = static_cast<std::uint8_t>((x * x + 7 * y) % 251);
            paint(gray, x, y, {level, level, level});
        }
    RgbImage colored = gray.clone();
    // One red pixel makes the page count as coloured and sends it through the three-channel path.
    paint(colored, 0, 0, red);
    // The first three angles have sines below 0.15 and take turn_leaning; 20 degrees goes through
    // OpenCV in one channel. Both must match the coloured result to the byte.
    for (const float degrees : {2.3f, -0.4f, -7.9f, 20.0f}) {
        const RgbImage turned = rotate_image_by_angle(gray, degrees),
                       expected = rotate_image_by_angle(colored, degrees);
        ASSERT_EQ(turned.width(), expected.width());
        // The upper rows are left out because the red pixel lands there.
        for (std::uint32_t y = 50; y < turned.height(); ++y)
            EXPECT_TRUE(std::ranges::equal(turned.row(y), expected.row(y))) << degrees << ' ' << y;
    }
}

// A skew under 0.1 degrees must not enlarge the canvas, yet the right angle still applies: 300 by
// 100 becomes 100 wide. NaN counts as no skew.
TEST(Rotate, SmallSkewLeavesThePageAlone) {
    const auto width_after = [](int rotation, float skew) {
        return apply_page_rotation_and_skew(white(300, 100), rotation, skew).width();
    };
    EXPECT_EQ(width_after(0, 0.09f), 300u);
    EXPECT_EQ(width_after(90, 0.09f), 100u);
    EXPECT_GT(width_after(0, -0.5f), 300u);
    EXPECT_EQ(width_after(0, NAN), 300u);
}

TEST(ModelTensor, PlanesAndScaling) {
    RgbImage dot = white(1, 1);
    paint(dot, 0, 0, {255, 51, 0});
    const std::array mean = {0.5f, 0.4f, 0.3f}, deviation = {0.5f, 0.2f, 0.1f};
    const auto layout = build_model_tensor(dot, {0, 1, 2}, mean, deviation);
    // Reversed channels, but mean and deviation stay with the plane: plane 0 reads blue, (0 - 0.5)
    // / 0.5 = -1, and plane 2 reads red, (1 - 0.3) / 0.1 = 7.
    const auto table = build_model_tensor(dot, {2, 1, 0}, mean, deviation);
    const std::array expected_layout = {1.0f, -1.0f, -3.0f}, expected_table = {-1.0f, -1.0f, 7.0f};
    for (std::size_t i = 0; i < 3; ++i) {
        EXPECT_NEAR(layout[i], expected_layout[i], 1e-5);
        EXPECT_NEAR(table[i], expected_table[i], 1e-5);
    }
}

}  // namespace
}  // namespace lumora::preprocess
