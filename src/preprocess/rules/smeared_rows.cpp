#include "preprocess/rules/smeared_rows.h"

#include <algorithm>

#include "base/wide_loops.h"

namespace lumora::preprocess {
namespace {

// Dust is black, but little of it: no pixel counts for more than a pale dot, that is one so much darker than
// the lightest pixel nearby. `window` holds the row behind length / 2 blank pixels, with as many behind it.
LUMORA_WIDE_LOOPS void limit_darkness(const std::uint8_t* __restrict grey, int width, int length,
                                      std::uint8_t* __restrict window, std::uint8_t* __restrict lightest,
                                      std::uint16_t* __restrict levels) {
    constexpr int darkest = 50;
    // The lightest of 2, 4, 8 ... pixels, then of all.
    int span = 1;
    for (; 2 * span <= length; span *= 2)
#pragma GCC ivdep
        for (int x = 0; x + span < width + length; ++x)
            window[x] = window[x] > window[x + span] ? window[x] : window[x + span];
    const int rest = length - span;
#pragma GCC ivdep
    for (int x = 0; x < width; ++x) {
        const std::uint8_t light = window[x] > window[x + rest] ? window[x] : window[x + rest];
        const std::uint8_t limit = light > darkest ? light - darkest : 0;
        levels[x] = grey[x] > limit ? grey[x] : limit;
        lightest[x] = light;
    }
}

// `levels` is the row with length / 2 pixels before it, and as many behind it.
LUMORA_WIDE_LOOPS void take_means(std::uint16_t* __restrict levels, int width, int length,
                                  std::uint16_t* __restrict sums, std::uint8_t* __restrict means) {
    for (int x = 0; x < width; ++x) sums[x] = static_cast<std::uint16_t>(length / 2);  // rounds
    // Sums of 1, 2, 4 ... pixels; those that make up `length` are added.
    for (int span = 1, from = 0; span <= length; span *= 2) {
        if (length & span) {
#pragma GCC ivdep
            for (int x = 0; x < width; ++x) sums[x] = static_cast<std::uint16_t>(sums[x] + levels[x + from]);
            from += span;
        }
#pragma GCC ivdep
        for (int x = 0; x + span < width + length; ++x)
            levels[x] = static_cast<std::uint16_t>(levels[x] + levels[x + span]);
    }
    constexpr int shift = 23;  // a product is faster than a quotient
    const std::uint32_t share = (1u << shift) / static_cast<std::uint32_t>(length) + 1;
    for (int x = 0; x < width; ++x) means[x] = static_cast<std::uint8_t>(sums[x] * share >> shift);
}

}  // namespace

SmearedRows::SmearedRows(std::span<const std::uint8_t> grey, int width, int length, int kept)
    : grey_(grey),
      width_(width),
      length_(length),
      kept_(kept),
      rows_(static_cast<std::size_t>(kept) * width),
      lightest_(rows_.size()),
      window_(width + length),
      levels_(width + length),
      sums_(width) {}

void SmearedRows::go_on_to(int y) {
    for (; next_ <= y; ++next_) {
        const std::uint8_t* const row = grey_.data() + static_cast<std::size_t>(next_) * width_;
        const auto start = length_ / 2, end = start + width_;
        std::ranges::fill(window_, 0);
        std::copy_n(row, width_, window_.begin() + start);
        limit_darkness(row, width_, length_, window_.data(), lightest_.data() + place_of(next_),
                       levels_.data() + start);
        std::fill(levels_.begin(), levels_.begin() + start, levels_[start]);
        std::fill(levels_.begin() + end, levels_.end(), levels_[end - 1]);
        take_means(levels_.data(), width_, length_, sums_.data(), rows_.data() + place_of(next_));
    }
}

}  // namespace lumora::preprocess
