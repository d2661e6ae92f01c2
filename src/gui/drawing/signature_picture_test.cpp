#include "gui/drawing/signature_picture.h"

#include <gtest/gtest.h>

namespace lumora::gui {
namespace {

constexpr RgbColor stamp_red{255, 0, 0};

std::uint8_t alpha(const RgbaImage& image, std::uint32_t x, std::uint32_t y) {
    return image.row(y)[std::size_t{x} * 4 + 3];
}

TEST(SignaturePicture, FillsThePicture) {
    const RgbaImage frame = render_vector_signature(DateFrame{"", stamp_red}, 200, 60);
    ASSERT_EQ(frame.width(), 200u);
    EXPECT_EQ(alpha(frame, 100, 6), 255);  // the upper line, 3.6 pixels wide
    EXPECT_EQ(alpha(frame, 100, 9), 0);
    EXPECT_EQ(alpha(frame, 100, 30), 0);
    EXPECT_EQ(frame.row(6)[400], 255);
    EXPECT_EQ(frame.row(6)[401], 0);

    const RgbaImage small = render_vector_signature(Checkmark{stamp_red}, 10, 10);
    EXPECT_EQ(small.width(), 24u);
    EXPECT_EQ(small.height(), 24u);
    // Where the stroke covers a pixel partly, its colour isn't darkened.
    for (std::uint32_t y = 0; y < 24; ++y)
        for (std::uint32_t x = 0; x < 24; ++x)
            EXPECT_EQ(small.row(y)[std::size_t{x} * 4], alpha(small, x, y) > 0 ? 255 : 0);
}

TEST(SignaturePicture, ShowsTheWidthOfThePenInAPdf) {
    const Freehand thin{{{{0, 0.5f}, {1, 0.5f}}}, 0.001f, stamp_red};
    const auto rows_drawn = [&](float pixels_per_point) {
        const RgbaImage picture = render_vector_signature(thin, 300, 100, pixels_per_point);
        int rows = 0;
        for (std::uint32_t y = 0; y < picture.height(); ++y) rows += alpha(picture, 150, y) > 127;
        return rows;
    };
    EXPECT_EQ(rows_drawn(0), 2);
    EXPECT_EQ(rows_drawn(10), 12);
}

}  // namespace
}  // namespace lumora::gui
