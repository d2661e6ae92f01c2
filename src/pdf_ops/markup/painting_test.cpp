#include "pdf_ops/markup/painting.h"

#include <gtest/gtest.h>

#include <array>

namespace lumora::pdf_ops {
namespace {

using Pixel = std::array<int, 3>;

Pixel pixel(const RgbImage& image, std::uint32_t x, std::uint32_t y) {
    const std::uint8_t* p = image.row(y).data() + std::size_t{x} * 3;
    return {p[0], p[1], p[2]};
}

TEST(MarkupPainting, TintsTextAndDrawsLines) {
    RgbImage image = std::move(*RgbImage::create(100, 200));
    for (int c = 0; c < 3; ++c) image.row(10)[static_cast<std::size_t>(30 + c)] = 0;  // ink at (10, 10)
    const RgbColor yellow{255, 255, 0}, red{255, 0, 0};
    const TextMark marks[] = {
        {1, TextMarkKind::Highlight, yellow, {{0.05f, 0.04f, 0.2f, 0.06f}}},
        {2, TextMarkKind::StrikeThrough, red, {{0, 0.5f, 0.1f, 0.6f}}},    // 20 pixels high
        {3, TextMarkKind::Underline, red, {{0.5f, 0.9f, 3, 1}}},           // at the lower edge
        {4, TextMarkKind::Highlight, yellow, {{0.8f, 0.5f, 0.7f, 0.6f}}},  // nothing
    };
    paint_markup_on_image(image, marks);
    EXPECT_EQ(pixel(image, 11, 10), (Pixel{255, 255, 148}));
    EXPECT_EQ(pixel(image, 10, 10), (Pixel{0, 0, 0}));
    EXPECT_EQ(pixel(image, 20, 10), (Pixel{255, 255, 255}));
    for (std::uint32_t y = 108; y < 113; ++y)
        EXPECT_EQ(pixel(image, 5, y), y >= 109 && y <= 111 ? (Pixel{255, 0, 0}) : (Pixel{255, 255, 255}))
            << y;
    EXPECT_EQ(pixel(image, 99, 199), (Pixel{255, 0, 0}));
    EXPECT_EQ(pixel(image, 75, 105), (Pixel{255, 255, 255}));
}

}  // namespace
}  // namespace lumora::pdf_ops
