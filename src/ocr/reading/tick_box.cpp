#include "ocr/reading/tick_box.h"

#include <algorithm>

namespace lumora::ocr {
namespace {

constexpr int least_side = 10;  // pixels; the hole of a smaller one closes

}  // namespace

TickBox find_tick_box(const GrayImage& ink, const Blob& piece) {
    const int width = piece.width(), height = piece.height();
    if (std::min(width, height) < least_side || std::max(width, height) * 5 > std::min(width, height) * 6)
        return TickBox::None;
    const int rim = std::max(2, std::min(width, height) / 7);
    const auto count = [&](int left, int top, int right, int bottom) {
        int inked = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x) inked += ink.row(piece.top + y)[piece.left + x] != 0;
        return inked;
    };
    // Letters lack a side or have round corners, thin print of the box only a few pixels.
    int missing = 0;
    for (int x = 0; x < width; ++x)
        missing += !count(x, 0, x + 1, rim) + !count(x, height - rim, x + 1, height);
    for (int y = 0; y < height; ++y)
        missing += !count(0, y, rim, y + 1) + !count(width - rim, y, width, y + 1);
    if (missing * 10 > width + height) return TickBox::None;
    for (const int x : {0, width - rim})
        for (const int y : {0, height - rim})
            if (3 * count(x, y, x + rim, y + rim) < rim * rim) return TickBox::None;
    const auto is_inked = [&](int inset, int share) {
        const int all = (width - 2 * inset) * (height - 2 * inset);
        return count(inset, inset, width - inset, height - inset) * share > all;
    };
    if (is_inked(rim, 2)) return TickBox::None;  // a bullet
    // The sides of a slanted or blurred box are wider than its rim; a tick runs through the middle.
    return is_inked(2 * rim, 12) ? TickBox::Ticked : TickBox::Empty;
}

}  // namespace lumora::ocr
