#include "base/resampling.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/wide_loops.h"

namespace lumora {
namespace {

// What a row or column of the larger picture adds to one of the smaller.
struct Share {
    std::uint32_t at = 0;
    float weight = 0;
};

std::vector<Share> shares_of(std::uint32_t place, std::uint32_t small, std::uint32_t large) {
    constexpr double least = 1e-3;
    const double scale = static_cast<double>(large) / small, from = place * scale;
    const double to = std::min<double>(from + scale, large);
    std::vector<Share> shares;
    for (auto i = static_cast<std::uint32_t>(from); i < to; ++i) {
        const double covered = std::min(to, i + 1.0) - std::max<double>(from, i);
        if (covered > least) shares.push_back({i, static_cast<float>(covered / (to - from))});
    }
    return shares;
}

LUMORA_WIDE_LOOPS void add_row(const std::uint8_t* __restrict row, float weight, std::size_t length,
                               float* __restrict sums) {
    for (std::size_t i = 0; i < length; ++i) sums[i] += weight * row[i];
}

constexpr int block = 64;  // pixels that are made at once
// Places in the old picture: all, and those that are told apart, to a pixel.
constexpr int unit_bits = 10, fine_bits = 5, unit = 1 << unit_bits, fine = 1 << fine_bits;

// The pixels at the places x0 + x[i], y0 + y[i], counted from `first`, of as many rows as they touch.
LUMORA_WIDE_LOOPS void blend(const std::uint8_t* __restrict first, std::size_t stride, int rows,
                             const int* __restrict x, int x0, const int* __restrict y, int y0,
                             std::uint8_t* __restrict out) {
    std::uint16_t right[block], down[block];
    std::uint32_t sums[block] = {};
    for (int i = 0; i < block; ++i) {
        right[i] = static_cast<std::uint16_t>(((x0 + x[i]) >> (unit_bits - fine_bits)) & (fine - 1));
        down[i] = static_cast<std::uint16_t>((y0 + y[i]) >> (unit_bits - fine_bits));
    }
    for (int row = 0; row < rows; ++row, first += stride)
        for (int i = 0; i < block; ++i) {
            const auto away = static_cast<std::int16_t>(down[i] - fine * row);
            const auto off = std::max(away, static_cast<std::int16_t>(-away));
            const auto share = static_cast<std::uint16_t>(std::max(fine - off, 0));
            const auto level =
                static_cast<std::uint16_t>(fine * first[i] + right[i] * (first[i + 1] - first[i]));
            sums[i] += std::uint32_t{level} * share;
        }
    for (int i = 0; i < block; ++i) out[i] = static_cast<std::uint8_t>((sums[i] + unit / 2) / unit);
}

LUMORA_WIDE_LOOPS void add_rows(const std::uint8_t* __restrict a, const std::uint8_t* __restrict b,
                                std::size_t length, std::uint16_t* __restrict sums) {
    for (std::size_t i = 0; i < length; ++i) sums[i] = static_cast<std::uint16_t>(a[i] + b[i]);
}

LUMORA_WIDE_LOOPS void join_columns(const std::uint16_t* __restrict sums, std::size_t width, int channels,
                                    std::uint8_t* __restrict out) {
    const auto join = [&](std::size_t step) {
        for (std::size_t x = 0; x < width; ++x)
            for (std::size_t i = 0; i < step; ++i)
                out[step * x + i] = static_cast<std::uint8_t>(
                    (sums[2 * step * x + i] + sums[2 * step * x + step + i] + 2) / 4);
    };
    channels == 1 ? join(1) : join(3);
}

template <int Channels>
PixelImage<Channels> half_of(const PixelImage<Channels>& picture) {
    auto half = PixelImage<Channels>::create_unset(picture.width() / 2, picture.height() / 2);
    if (!half) return {};
    std::vector<std::uint16_t> sums(picture.stride());
    for (std::uint32_t y = 0; y < half->height(); ++y) {
        add_rows(picture.row(2 * y).data(), picture.row(2 * y + 1).data(), sums.size(), sums.data());
        join_columns(sums.data(), half->width(), Channels, half->row(y).data());
    }
    return std::move(*half);
}

int rounded(double place) {
    return static_cast<int>(std::lrint(place));
}

}  // namespace

template <int Channels>
void shrink_into(PixelImage<Channels>& small, const PixelImage<Channels>& large) {
    // To the nearest whole number, without a call for each pixel.
    constexpr float no_fractions = 3 << 22;
    std::vector<Share> shares;  // of all columns
    std::vector<std::uint16_t> counts(small.width());
    for (std::uint32_t x = 0; x < small.width(); ++x) {
        const std::vector<Share> own = shares_of(x, small.width(), large.width());
        shares.insert(shares.end(), own.begin(), own.end());
        counts[x] = static_cast<std::uint16_t>(own.size());
    }
    std::vector<float> sums(large.stride());
    for (std::uint32_t y = 0; y < small.height(); ++y) {
        std::ranges::fill(sums, 0.0f);
        for (const auto& [row, weight] : shares_of(y, small.height(), large.height()))
            add_row(large.row(row).data(), weight, sums.size(), sums.data());
        std::uint8_t* out = small.row(y).data();
        const Share* share = shares.data();
        for (const std::uint32_t count : counts) {
            float means[Channels] = {};
            for (const Share* const end = share + count; share != end; ++share)
                for (std::size_t channel = 0; channel < Channels; ++channel)
                    means[channel] += share->weight * sums[share->at * Channels + channel];
            for (const float mean : means)
                *out++ = static_cast<std::uint8_t>(std::min(mean + no_fractions - no_fractions, 255.0f));
        }
    }
}

template void shrink_into(GrayImage&, const GrayImage&);
template void shrink_into(RgbImage&, const RgbImage&);

GrayImage halved(const GrayImage& picture) {
    return half_of(picture);
}

RgbImage halved(const RgbImage& picture) {
    return half_of(picture);
}

void turn_leaning(const GrayImage& picture, const WayBack& back, GrayImage& turned) {
    constexpr int margin = block + 2;
    const int old_width = static_cast<int>(picture.width()) + 2 * margin;
    const int old_height = static_cast<int>(picture.height()) + 2 * margin;
    std::vector<std::uint8_t> old(static_cast<std::size_t>(old_width) * old_height, 255);
    for (std::uint32_t y = 0; y < picture.height(); ++y)
        std::ranges::copy(picture.row(y),
                          old.begin() + (std::ptrdiff_t{y} + margin) * old_width + std::ptrdiff_t{margin});
    const int width = static_cast<int>(turned.width());
    std::vector<int> x(width + block), y(width + block);
    for (int i = 0; i < width + block; ++i) {
        x[i] = rounded(back[0][0] * i * unit);
        y[i] = rounded(back[1][0] * i * unit);
    }
    std::vector<std::uint8_t> made(width + block);
    for (std::uint32_t row = 0; row < turned.height(); ++row) {
        const auto start = [&](const std::array<double, 3>& sum) {
            return rounded((sum[1] * row + sum[2]) * unit) + unit / fine / 2 + margin * unit;
        };
        const int x0 = start(back[0]), y0 = start(back[1]);
        for (int at = 0, count = block; at < width; at += count, count = block) {
            const int left = (x0 + x[at]) >> unit_bits;
            while (((x0 + x[at + count - 1]) >> unit_bits) != left + count - 1) --count;
            const auto [top, bottom] =
                std::minmax({(y0 + y[at]) >> unit_bits, (y0 + y[at + block - 1]) >> unit_bits});
            if (left >= 0 && top >= 0 && left + block < old_width && bottom + 1 < old_height)
                blend(old.data() + std::size_t(top) * old_width + left, old_width, bottom - top + 2, &x[at],
                      x0, &y[at], y0 - top * unit, &made[at]);
            else
                std::fill_n(&made[at], block, std::uint8_t{255});
        }
        std::copy_n(made.data(), width, turned.row(row).data());
    }
}

}  // namespace lumora
