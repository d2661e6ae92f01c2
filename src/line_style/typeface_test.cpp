#include "line_style/typeface.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "store/line_flags.h"

namespace lumora::line_style {
namespace {

// Lines of letters like an H, whose bars are as high as `bar` says. The lines differ in how close their
// letters stand, unless they were typed on a machine. The first four have bars of their own if asked for.
bool is_sans(int bar, bool typewriter, int title_bar = 0) {
    RgbImage image = *RgbImage::create(1700, 900);
    std::ranges::fill(image.bytes(), std::uint8_t{255});
    const auto fill = [&](int x0, int y0, int x1, int y1) {
        for (int y = y0; y < y1; ++y) std::fill_n(image.row(y).data() + 3 * x0, 3 * (x1 - x0), 0);
    };
    constexpr int letters = 60, stem = 4;
    std::vector<Line> lines;
    for (int i = 0; i < 10; ++i) {
        const int y = 40 + 80 * i, advance = typewriter ? 22 : 20 + 2 * (i % 4);
        for (int k = 0; k < letters; ++k) {
            const int x = 50 + advance * k;
            fill(x, y, x + stem, y + 24);
            fill(x + 12, y, x + 12 + stem, y + 24);
            for (const int top : {0, 12})
                fill(x + stem, y + top, x + 12, y + top + (title_bar > 0 && i < 4 ? title_bar : bar));
        }
        const Box box{48, static_cast<float>(y - 4), static_cast<float>(50 + advance * letters),
                      static_cast<float>(y + 28)};
        lines.push_back({.polygon = box_polygon(box), .text = std::string(letters, 'H'), .score = 0.95f});
        for (int k = 0; k < letters; k += 6) {  // words of five letters
            const auto x = static_cast<float>(50 + advance * k), end = x + static_cast<float>(5 * advance);
            lines.back().words.push_back({.span = WordSpan{0, 0.9f, x, box.y0, end, box.y1, "HHHHH"}});
        }
    }
    tag_sans_lines(to_gray(image), lines);
    return std::ranges::all_of(lines, [](const Line& line) { return has_flag(line, flag::sans); });
}

TEST(Typeface, HasNoSerifsWhereAllStrokesAreOfOneWidth) {
    EXPECT_TRUE(is_sans(4, false));
    EXPECT_FALSE(is_sans(1, false));
    EXPECT_FALSE(is_sans(4, true)) << "a typewriter";
    EXPECT_FALSE(is_sans(4, false, 1)) << "text in italics below titles with serifs";
}

}  // namespace
}  // namespace lumora::line_style
