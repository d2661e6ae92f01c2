#include "ocr/reading/tick_box.h"

#include <algorithm>

namespace lumora::ocr {

std::string_view read_tick_box(const GrayImage& ink, const Blob& piece) {
    constexpr int least_side = 10;  // pixels; the hole of a smaller one closes
    const int width = piece.width(), height = piece.height();
    if (std::min(width, height) < least_side || std::max(width, height) * 5 > std::min(width, height) * 6)
        return {};
    const int rim = std::max(2, std::min(width, height) / 7);
    const auto count = [&](int left, int top, int right, int bottom) {
        int inked = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x) inked += ink.row(piece.top + y)[piece.left + x] != 0;
        return inked;
    };
    // Letters lack a side or have round corners, thin print of the box only a few pixels.
    int missing = 0;
    bool is_open = false;  // above and below the middle, like "H"
    for (int x = 0; x < width; ++x) {
        const int gaps = !count(x, 0, x + 1, rim) + !count(x, height - rim, x + 1, height);
        missing += gaps, is_open |= gaps == 2 && 4 * x > width && 4 * x < 3 * width;
    }
    for (int y = 0; y < height; ++y)
        missing += !count(0, y, rim, y + 1) + !count(width - rim, y, width, y + 1);
    if (missing * 10 > width + height) return {};
    for (const int x : {0, width - rim})
        for (const int y : {0, height - rim})
            if (3 * count(x, y, x + rim, y + rim) < rim * rim) return {};
    // How many hundredths of a part are inked.
    const auto inked = [&](int left, int top, int right, int bottom) {
        return 100 * count(left, top, right, bottom) / std::max(1, (right - left) * (bottom - top));
    };
    const int inside = inked(rim, rim, width - rim, height - rim);
    if (inside > 75) return {};  // a bullet
    // The sides of a slanted or blurred box are wider than its rim; a tick runs through the middle.
    const int side = 2 * rim;
    if (inked(side, side, width - side, height - side) <= 8) return inside > 50 ? "" : "☐";  // a thick "n"
    // A cross reaches into the upper left corner, a tick does not.
    return is_open ? "" : inked(side, side, width * 2 / 5, height * 2 / 5) > 25 ? "☒" : "☑";
}

}  // namespace lumora::ocr
