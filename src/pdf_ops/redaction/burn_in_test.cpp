/*
 * Checks which pixels a redaction covers and which colour it takes from its surroundings. The
 * first test paints the expected rectangle into a copy and compares whole pictures, so a pixel
 * painted outside the area fails as well as one left out. The second reads single pixels after
 * painting in paper colour.
 */
#include "pdf_ops/redaction/burn_in.h"

#include <gtest/gtest.h>

#include <limits>

namespace lumora::pdf_ops {
namespace {

// Does not clip: the rectangle must lie within the image.
void fill(RgbImage& image, PixelRect rect, RgbColor color) {
    for (int y = rect.y; y < rect.y + rect.height; ++y)
        for (int x = rect.x; x < rect.x + rect.width; ++x) {
            auto* pixel = &image.row(static_cast<std::uint32_t>(y))[static_cast<std::size_t>(x) * 3];
            pixel[0] = color.r;
            pixel[1] = color.g;
            pixel[2] = color.b;
        }
}

RgbColor pixel(const RgbImage& image, std::uint32_t x, std::uint32_t y) {
    const auto* at = &image.row(y)[std::size_t{x} * 3];
    return {at[0], at[1], at[2]};
}

TEST(BurnIn, CoversEveryPixelThatAnAreaTouches) {
    constexpr float no_number = std::numeric_limits<float>::quiet_NaN();
    struct Case {
        const char* name;
        NormRect rect;
        PixelRect covered;
    };
    // On 100 pixels, 0.101 to 0.301 is 10.1 to 30.1 and touches 10 up to 30, hence 21 columns. An
    // empty area at 0.5 grows to 0.504, still within pixel 50, and one beyond the page is pulled
    // back to its last column.
    const Case cases[] = {
        {"parts of pixels count", {0.101f, 0.205f, 0.301f, 0.405f}, {10, 20, 21, 21}},
        {"no size: one pixel", {0.5f, 0.5f, 0.5f, 0.5f}, {50, 50, 1, 1}},
        {"right of the page", {1.5f, 0, 2, 1}, {99, 0, 1, 100}},
        {"around the page", {-1, -1, 2, 2}, {0, 0, 100, 100}},
        {"unknown ends", {no_number, 0.25f, no_number, 0.5f}, {0, 25, 100, 25}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        auto image = RgbImage::create(100, 100).value();
        auto expected = image.clone();
        fill(expected, c.covered, {18, 18, 18});
        burn_redactions_into_image(image, std::vector{RedactionArea{.rect = c.rect}});
        EXPECT_TRUE(std::ranges::equal(image.bytes(), expected.bytes()));
    }
}

TEST(BurnIn, TakesTheColorOfThePaperAround) {
    const RedactionArea area{.rect = {0.2f, 0.2f, 0.8f, 0.8f}, .kind = RedactionStyle::PaperColor};
    auto page = RgbImage::create(50, 50).value();
    fill(page, {0, 0, 50, 50}, {240, 230, 200});
    // The area spans pixels 10 to 40 and the text 5 to 45, so dark pixels lie in the ring that the
    // colour is taken from. They must be passed over, and the text outside the area must stay.
    fill(page, {5, 12, 40, 6}, {20, 20, 20});  // a line of text that runs out of the area
    burn_redactions_into_image(page, std::vector{area});
    EXPECT_EQ(pixel(page, 25, 15), (RgbColor{240, 230, 200}));
    EXPECT_EQ(pixel(page, 6, 15), (RgbColor{20, 20, 20}));

    // With a grey of 30 everywhere, no pixel is light enough, and the fixed paper colour is used.
    auto dark = RgbImage::create(50, 50, 30).value();
    burn_redactions_into_image(dark, std::vector{area});
    EXPECT_EQ(pixel(dark, 25, 25), (RgbColor{252, 252, 252}));

    // Each channel has a middle of its own: of two values the upper one.
    auto pair = RgbImage::create(3, 1).value();
    fill(pair, {0, 0, 1, 1}, {200, 250, 190});
    fill(pair, {2, 0, 1, 1}, {240, 210, 180});
    // The area covers 1.2 to 1.8 of three pixels, so just the middle one. Its neighbours give red
    // 200 and 240, green 210 and 250, blue 180 and 190.
    burn_redactions_into_image(
        pair, std::vector{RedactionArea{.rect = {0.4f, 0, 0.6f, 1}, .kind = RedactionStyle::PaperColor}});
    EXPECT_EQ(pixel(pair, 1, 0), (RgbColor{240, 250, 190}));
}

}  // namespace
}  // namespace lumora::pdf_ops
