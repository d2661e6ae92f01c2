#include "table/ruled/lone_dots.h"

#include <algorithm>

namespace lumora::table {

bool has_ink(const WiredRules& page, int left, int width, int from, int to) {
    for (int v = from; v <= to; ++v) {
        const auto row = page.ink.begin() + std::ptrdiff_t{v} * page.width + left;
        if (std::find(row, row + width, 1) != row + width) return true;
    }
    return false;
}

bool has_lone_dots(const WiredRules& page, int y, int x0, int x1) {
    constexpr int half_width = 1, beside = 4, reach = 6, fewest = 3;
    if (y < reach || y + reach >= page.height || x0 < 0 || x1 > page.width) return false;
    const int block = std::clamp((x1 - x0) / 4, 8, 16);  // a narrow column has few dots
    const int blocks = (x1 - x0) / block;
    const auto is_inked = [&](int left, int from, int to) { return has_ink(page, left, block, from, to); };
    int lone = 0, first = blocks, last = 0;
    for (int i = 0; i < blocks; ++i) {
        const int left = x0 + i * block;
        if (!is_inked(left, y - half_width, y + half_width) || is_inked(left, y - reach, y - beside) ||
            is_inked(left, y + beside, y + reach))
            continue;
        ++lone;
        first = std::min(first, i);
        last = i;
    }
    const int lost = blocks / 4;  // at most, at either end
    return lone >= fewest && 2 * lone >= blocks && first <= lost && last + lost + 1 >= blocks;
}

}  // namespace lumora::table
