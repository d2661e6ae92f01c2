#include "ocr/strokes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "ocr/ink.h"

namespace lumora::ocr {
namespace {

constexpr int letter = 16;

struct Drawn {
    GrayImage grey = *GrayImage::create(700, 400), ink = *GrayImage::create(700, 400);

    Drawn() {
        std::ranges::fill(grey.bytes(), std::uint8_t(255));
        std::ranges::fill(ink.bytes(), std::uint8_t(0));
    }
    void dot(int x, int y) { grey.row(y)[x] = 0, ink.row(y)[x] = 255; }
    // Upright strokes joined in the middle, like an H.
    void letter_at(int left, int bottom) {
        for (int y = bottom - 22; y < bottom; ++y)
            for (int x = 0; x < 18; ++x)
                if (x < 4 || x >= 14 || std::abs(y - bottom + 11) < 2) dot(left + x, y);
    }
    void ring(int cx, int cy, double radius) {
        for (int y = 0; y < 400; ++y)
            for (int x = 0; x < 700; ++x)
                if (std::abs(std::hypot(x - cx, y - cy) - radius) < 1.6) dot(x, y);
    }
    [[nodiscard]] auto letters_at(int bottom) const {
        return std::ranges::count_if(find_blobs(ink), [&](const Blob& b) {
            return std::abs(b.bottom - bottom) < 4 && b.height() < 30 && b.width() > 10;
        });
    }
};

TEST(LiftStrokes, FreesAWordFromTheRingOfASeal) {
    Drawn page;
    for (int n = 0; n < 8; ++n) page.letter_at(300 + 24 * n, 120);
    page.ring(220, 180, 100);
    ASSERT_LT(page.letters_at(120), 8);
    lift_strokes(page.grey, page.ink, letter, 255);
    EXPECT_EQ(page.letters_at(120), 8);
    EXPECT_EQ(page.ink.row(80)[220], 0) << "top of the ring";
}

TEST(LiftStrokes, LeavesLargeTitlesAlone) {
    Drawn page;
    page.ring(150, 200, 50);  // "OO" over lines of text
    page.ring(270, 200, 50);
    const GrayImage before = page.ink.clone();
    lift_strokes(page.grey, page.ink, letter, 255);
    EXPECT_TRUE(std::ranges::equal(page.ink.bytes(), before.bytes()));
}

}  // namespace
}  // namespace lumora::ocr
