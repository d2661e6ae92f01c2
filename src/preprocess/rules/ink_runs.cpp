#include "preprocess/rules/ink_runs.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

namespace lumora::preprocess {
namespace {

// The part of `place` that lies in the picture.
PixelRect clipped(const PixelRect& place, const GrayImage& picture) {
    const int left = std::max(place.x, 0), top = std::max(place.y, 0);
    const int right = std::min(place.x + place.width, static_cast<int>(picture.width()));
    const int bottom = std::min(place.y + place.height, static_cast<int>(picture.height()));
    return {left, top, right - left, bottom - top};
}

// The first blank pixel from `start` on, or the end of the row.
int end_of_run(const std::vector<std::uint8_t>& row, int start) {
    const auto rest = row.size() - static_cast<std::size_t>(start);
    const void* found = std::memchr(row.data() + start, 0, rest);
    return found ? static_cast<int>(static_cast<const std::uint8_t*>(found) - row.data())
                 : static_cast<int>(row.size());
}

}  // namespace

void mark_level_runs(const GrayImage& ink, const PixelRect& place, int length, GrayImage& runs) {
    const PixelRect area = clipped(place, ink);
    if (area.empty() || area.width < length) return;
    const int last = static_cast<int>(ink.height()) - 1;
    std::vector<std::uint8_t> slack(area.width);
    for (int y = area.y; y < area.y + area.height; ++y) {
        const auto row = [&](int at) { return ink.row(std::clamp(at, 0, last)).data() + area.x; };
        const std::uint8_t *above = row(y - 1), *own = row(y), *below = row(y + 1);
        for (int x = 0; x < area.width; ++x) slack[x] = above[x] | own[x] | below[x];
        std::uint8_t* const marks = runs.row(y).data() + area.x;
        // A run that is long enough covers one of the pixels looked at, whatever lies between these.
        for (int x = length - 1; x < area.width; x += length) {
            if (!slack[x]) continue;
            int start = x;
            while (start > 0 && slack[start - 1]) --start;
            const int stop = end_of_run(slack, x);
            if (stop - start >= length) std::fill_n(marks + start, stop - start, std::uint8_t{255});
            x = stop;
        }
    }
}

void mark_upright_runs(const GrayImage& ink, const PixelRect& place, int length, GrayImage& runs) {
    const PixelRect area = clipped(place, ink);
    if (area.empty() || area.height < length) return;
    const int width = area.width, last = static_cast<int>(ink.width()) - 1, bottom = area.y + area.height;
    std::vector<std::uint16_t> counts(width);  // of inked pixels that end at this row
    std::vector<std::uint8_t> slack(width);
    const auto limit = static_cast<std::uint16_t>(length);
    const auto close = [&](int y, int x) {
        for (int up = 1; up <= counts[x]; ++up) runs.row(y - up)[area.x + x] = 255;
    };
    for (int y = area.y; y < bottom; ++y) {
        const std::uint8_t *row = ink.row(y).data(), *own = row + area.x;
        slack[0] = own[0] | row[std::max(area.x - 1, 0)] | row[std::min(area.x + 1, last)];
        const int right = area.x + width - 1;
        slack[width - 1] = row[right] | row[std::max(right - 1, 0)] | row[std::min(right + 1, last)];
        for (int x = 1; x + 1 < width; ++x) slack[x] = own[x - 1] | own[x] | own[x + 1];
        std::uint16_t ended = 0;
        for (int x = 0; x < width; ++x) ended |= static_cast<std::uint16_t>(!slack[x] & (counts[x] >= limit));
        if (ended)
            for (int x = 0; x < width; ++x)
                if (!slack[x] && counts[x] >= limit) close(y, x);
        for (int x = 0; x < width; ++x) counts[x] = static_cast<std::uint16_t>(slack[x] ? counts[x] + 1 : 0);
    }
    for (int x = 0; x < width; ++x)
        if (counts[x] >= limit) close(bottom, x);
}

}  // namespace lumora::preprocess
