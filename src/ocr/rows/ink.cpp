#include "ocr/rows/ink.h"

#include <algorithm>
#include <cstdint>

namespace lumora::ocr {
bool is_raised_minus(const Blob& bar, const Blob& digit, int baseline, int height) {
    const int gap = digit.left - bar.right;
    const bool small = digit.height() * 10 < 9 * height && digit.bottom < baseline - height / 5;
    return small && 10 * bar.width() > 13 * bar.height() && gap >= 0 && gap < height / 4 &&
           5 * std::abs(bar.top + bar.bottom - digit.top - digit.bottom) < 2 * digit.height();
}

void erase(GrayImage& grey, GrayImage& ink, const Blob& blob, int paper) {
    const int width = static_cast<int>(ink.width()), height = static_cast<int>(ink.height());
    struct Pixel {
        int x, y;
    };
    const auto is_ink = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < width && y < height && ink.row(y)[x] != 0;
    };
    const auto for_square = [](Pixel p, int reach, const auto& act) {
        for (int y = p.y - reach; y <= p.y + reach; ++y)
            for (int x = p.x - reach; x <= p.x + reach; ++x) act(x, y);
    };
    std::vector<Pixel> pixels;
    const auto take = [&](int x, int y) {
        if (!is_ink(x, y)) return;
        ink.row(y)[x] = 0;
        pixels.push_back({x, y});
    };
    take(blob.seed, blob.top);
    for (std::size_t i = 0; i < pixels.size(); ++i) for_square(Pixel(pixels[i]), 1, take);
    for (const Pixel& pixel : pixels)
        for_square(pixel, 2, [&](int x, int y) {
            if (x < 0 || y < 0 || x >= width || y >= height) return;
            bool free = true;
            for_square({x, y}, 1, [&](int nx, int ny) { free = free && !is_ink(nx, ny); });
            if (free) grey.row(y)[x] = static_cast<std::uint8_t>(paper);
        });
}

}  // namespace lumora::ocr
