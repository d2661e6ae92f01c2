#include "pdf_ops/signatures/vector_stamp.h"

#include <gtest/gtest.h>

namespace lumora::pdf_ops {
namespace {

constexpr RgbColor red{255, 0, 0};

std::uint8_t alpha(const RgbaImage& image, std::uint32_t x, std::uint32_t y) {
    return image.row(y)[std::size_t{x} * 4 + 3];
}

TEST(VectorStamp, BecomesPathsOfAPdf) {
    struct Case {
        const char* name;
        VectorStampKind stamp;
        Box box;
        std::string expected;
    };
    const Case cases[] = {
        {"cross",
         CrossMark{red},
         {100, 200, 150, 250},
         "q\n1 J\n1 j\n7 w\n1 0 0 RG\n110 240 m\n140 210 l\nS\n140 240 m\n110 210 l\nS\nQ\n"},
        {"dot with the thinnest pen",
         Freehand{{{{0.5f, 0}}, {}}, 0.001f, red},
         {0, 0, 300, 100},
         "q\n1 J\n1 j\n1.2 w\n1 0 0 RG\n150 100 m\n150.5 100.5 l\nS\nQ\n"},
        {"nothing drawn", Freehand{{}, 0.1f, red}, {0, 0, 300, 100}, ""},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::string content;
        build_vector_stamp_ops(c.stamp, c.box, content);
        EXPECT_EQ(content, c.expected);
    }
}

TEST(VectorStamp, BecomesAPicture) {
    const RgbaImage frame = render_vector_signature(DateFrame{"", red}, 200, 60);
    ASSERT_EQ(frame.width(), 200u);
    EXPECT_EQ(alpha(frame, 100, 6), 255);  // the upper line, 3.6 pixels wide
    EXPECT_EQ(alpha(frame, 100, 9), 0);
    EXPECT_EQ(alpha(frame, 100, 30), 0);
    EXPECT_EQ(frame.row(6)[400], 255);
    EXPECT_EQ(frame.row(6)[401], 0);

    const RgbaImage small = render_vector_signature(Checkmark{red}, 10, 10);
    EXPECT_EQ(small.width(), 24u);
    EXPECT_EQ(small.height(), 24u);
    // Where the stroke covers a pixel partly, its colour isn't darkened.
    for (std::uint32_t y = 0; y < 24; ++y)
        for (std::uint32_t x = 0; x < 24; ++x)
            EXPECT_EQ(small.row(y)[std::size_t{x} * 4], alpha(small, x, y) > 0 ? 255 : 0);
}

TEST(VectorStamp, ShowsTheWidthOfThePenInAPdf) {
    const Freehand thin{{{{0, 0.5f}, {1, 0.5f}}}, 0.001f, red};
    const auto rows_drawn = [&](float pixels_per_point) {
        const RgbaImage picture = render_vector_signature(thin, 300, 100, pixels_per_point);
        int rows = 0;
        for (std::uint32_t y = 0; y < picture.height(); ++y) rows += alpha(picture, 150, y) > 127;
        return rows;
    };
    EXPECT_EQ(rows_drawn(0), 2);
    EXPECT_EQ(rows_drawn(10), 12);
}

TEST(VectorStamp, KeepsTheLabelInItsFrame) {
    EXPECT_FLOAT_EQ(date_label_size(190, 30, 5), 12.6f);
    EXPECT_FLOAT_EQ(date_label_size(190, 50, 12), 13.3f);  // as wide as the frame allows
    EXPECT_FLOAT_EQ(date_label_size(190, 50, 0), 18);
}

}  // namespace
}  // namespace lumora::pdf_ops
