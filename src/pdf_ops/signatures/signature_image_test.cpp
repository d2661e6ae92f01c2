#include "pdf_ops/signatures/signature_image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>

namespace lumora::pdf_ops {
namespace {

using Pixel = std::array<std::uint8_t, 4>;

Pixel pixel(const RgbaImage& image, std::uint32_t x, std::uint32_t y) {
    Pixel p{};
    std::copy_n(image.row(y).data() + std::size_t{x} * 4, 4, p.begin());
    return p;
}

RgbImage paper_with_bar(std::uint8_t paper, std::array<std::uint8_t, 3> ink) {
    RgbImage image = std::move(*RgbImage::create(200, 200, paper));
    for (std::uint32_t y = 90; y < 100; ++y)
        for (std::uint32_t x = 80; x < 120; ++x)
            std::ranges::copy(ink, image.row(y).data() + std::size_t{x} * 3);
    return image;
}

TEST(SignatureInk, IsCutOutOfItsPaper) {
    struct Case {
        const char* name;
        RgbImage picture;
        Pixel ink;
    };
    const Case cases[] = {
        {"black pen", paper_with_bar(250, {0, 0, 0}), {0, 0, 0, 255}},
        {"yellow is hardly darker than white", paper_with_bar(255, {255, 255, 0}), {255, 255, 0, 255}},
        {"grey paper", paper_with_bar(190, {0, 0, 0}), {0, 0, 0, 255}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const RgbaImage ink = extract_signature_ink(c.picture, 1);
        ASSERT_EQ(ink.width(), 52u);
        ASSERT_EQ(ink.height(), 22u);
        EXPECT_EQ(pixel(ink, 0, 0), Pixel{});
        EXPECT_EQ(pixel(ink, 26, 11), c.ink);
    }
}

TEST(SignatureInk, PictureWithoutInkStaysWholeAndClear) {
    const RgbaImage dot = extract_signature_ink(*RgbImage::create(1, 1), 1);
    EXPECT_EQ(dot.width(), 1u);
    EXPECT_EQ(pixel(dot, 0, 0), Pixel{});
    EXPECT_TRUE(extract_signature_ink({}, 1).empty());
}

TEST(SignatureInk, SurvivesItsPng) {
    const RgbaImage ink = extract_signature_ink(paper_with_bar(250, {20, 30, 160}), 1);
    const auto png = encode_signature_png(ink);
    ASSERT_TRUE(png);
    const auto back = decode_png_to_rgba(*png);
    ASSERT_TRUE(back);
    EXPECT_TRUE(std::ranges::equal(back->bytes(), ink.bytes()));
    EXPECT_FALSE(decode_png_to_rgba(std::string_view(*png).substr(0, png->size() / 2)));
}

TEST(SignatureInk, TakesCopiedPictures) {
    const auto copied = read_clipboard_image([] {
        auto image = RgbaImage::create(2, 1, 0);  // black, clear and half clear
        image->row(0)[7] = 128;
        return image;
    });
    ASSERT_TRUE(copied);
    EXPECT_EQ(copied->row(0)[0], 255);
    EXPECT_EQ(copied->row(0)[3], 127);
    const auto nothing = read_clipboard_image([]() -> Result<RgbaImage> { return fail("no picture"); });
    ASSERT_FALSE(nothing);
    EXPECT_EQ(nothing.error().with_causes(), "Clipboard hiện tại không chứa ảnh: no picture");
}

}  // namespace
}  // namespace lumora::pdf_ops
