#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "base/numbers.h"
#include "base/wide_loops.h"
#include "preprocess/transform.h"

namespace lumora::preprocess {
namespace {

float reach_of(ResizeFilter filter) {
    switch (filter) {
        case ResizeFilter::Bilinear:
            return 1;
        case ResizeFilter::CatmullRom:
            return 2;
        case ResizeFilter::Lanczos3:
            return 3;
    }
    return 1;
}

float sinc(float x) {
    const float angle = x * std::numbers::pi_v<float>;
    return angle == 0 ? 1 : std::sin(angle) / angle;
}

// The filter's weight at a distance below its reach.
float weight_at(ResizeFilter filter, float distance) {
    const float d = std::abs(distance);
    switch (filter) {
        case ResizeFilter::Bilinear:
            return 1 - d;
        case ResizeFilter::CatmullRom:
            return d < 1 ? (1.5f * d - 2.5f) * d * d + 1 : ((-0.5f * d + 2.5f) * d - 4) * d + 2;
        case ResizeFilter::Lanczos3:
            return sinc(d) * sinc(d / 3);
    }
    return 0;
}

// The run of old pixels that make one new pixel.
struct Source {
    int first;
    std::vector<float> weights;  // their sum is 1
};

std::vector<Source> sources_of(std::uint32_t from, std::uint32_t to, ResizeFilter filter) {
    const float ratio = static_cast<float>(from) / static_cast<float>(to);
    const float scale = std::max(ratio, 1.0f);  // shrinking widens the filter, so no pixel is skipped
    const float reach = reach_of(filter) * scale;
    std::vector<Source> sources(to);
    for (std::uint32_t i = 0; i < to; ++i) {
        const float center = (static_cast<float>(i) + 0.5f) * ratio;
        const int first = std::max(0, static_cast<int>(std::floor(center - reach)));
        const int last = std::min(static_cast<int>(from) - 1, static_cast<int>(std::floor(center + reach)));
        Source& source = sources[i];
        source.first = first;
        float sum = 0;
        for (int x = first; x <= last; ++x) {
            const float distance = (static_cast<float>(x) + 0.5f - center) / scale;
            const float weight = std::abs(distance) < reach_of(filter) ? weight_at(filter, distance) : 0;
            source.weights.push_back(weight);
            sum += weight;
        }
        for (float& weight : source.weights) weight /= sum;
    }
    return sources;
}

LUMORA_WIDE_LOOPS void add_weighted(float weight, const std::uint8_t* row, std::span<float> sums) {
    for (std::size_t x = 0; x < sums.size(); ++x) sums[x] += weight * row[x];
}

}  // namespace

RgbImage resize_rgb_image(const RgbImage& image, std::uint32_t width, std::uint32_t height,
                          ResizeFilter filter) {
    if (image.width() == width && image.height() == height) return image.clone();
    auto created = RgbImage::create_unset(width, height);
    if (image.empty() || !created) return {};
    RgbImage resized = std::move(*created);
    const std::vector<Source> columns = sources_of(image.width(), width, filter);
    const std::vector<Source> rows = sources_of(image.height(), height, filter);
    std::vector<float> blended(image.stride());  // one new row at the old width
    for (std::uint32_t y = 0; y < height; ++y) {
        std::ranges::fill(blended, 0.0f);
        for (std::size_t i = 0; i < rows[y].weights.size(); ++i) {
            const std::uint8_t* old = image.row(static_cast<std::uint32_t>(rows[y].first) + i).data();
            add_weighted(rows[y].weights[i], old, blended);
        }
        std::uint8_t* out = resized.row(y).data();
        for (const Source& column : columns) {
            const float* in = &blended[static_cast<std::size_t>(column.first) * 3];
            float sums[3] = {0.5f, 0.5f, 0.5f};  // rounds
            for (const float weight : column.weights)
                for (float& sum : sums) sum += weight * *in++;
            for (const float sum : sums) *out++ = to_integer<std::uint8_t>(sum);
        }
    }
    return resized;
}

}  // namespace lumora::preprocess
