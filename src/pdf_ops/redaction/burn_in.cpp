#include "pdf_ops/redaction/burn_in.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "base/numbers.h"

namespace lumora::pdf_ops {
namespace {

constexpr float least_side = 0.004f;
constexpr RgbColor redaction_black{18, 18, 18};
constexpr RgbColor plain_paper{252, 252, 252};
constexpr std::uint32_t ring_width = 6;  // pixels
constexpr int lightest_ink = 144'999;    // thousandths of a grey level

struct Span {
    std::uint32_t begin = 0;
    std::uint32_t end = 0;
};

// The pixels of one direction. An end that is not a number covers up to the edge.
Span covered_pixels(float low, float high, std::uint32_t size) {
    const float from = std::isnan(low) ? 0 : clamp_to(low, 0.0f, 0.99f);
    const float to = std::isnan(high) ? 1 : clamp_to(high, from + least_side, 1.0f);
    const auto length = static_cast<float>(size);
    const auto begin = std::min(to_integer<std::uint32_t>(std::floor(from * length)), size - 1);
    const auto end = to_integer<std::uint32_t>(std::ceil(to * length));
    return {begin, end > begin ? std::min(end, size) : begin + 1};
}

RgbColor paper_around(const RgbImage& image, Span columns, Span rows) {
    const auto before = [](std::uint32_t at) { return at - std::min(at, ring_width); };
    const auto left = before(columns.begin);
    const auto right = std::min(columns.end + ring_width, image.width());
    const auto bottom = std::min(rows.end + ring_width, image.height());
    std::array<std::vector<std::uint8_t>, 3> channels;
    const auto take = [&](std::uint32_t y, std::uint32_t from, std::uint32_t to) {
        const auto row = image.row(y);
        for (auto x = from; x < to; ++x) {
            const auto* pixel = &row[std::size_t{x} * 3];
            if (299 * pixel[0] + 587 * pixel[1] + 114 * pixel[2] <= lightest_ink) continue;
            for (std::size_t c = 0; c < 3; ++c) channels[c].push_back(pixel[c]);
        }
    };
    for (auto y = before(rows.begin); y < bottom; ++y) {
        if (y >= rows.begin && y < rows.end) {
            take(y, left, columns.begin);
            take(y, columns.end, right);
        } else {
            take(y, left, right);
        }
    }
    if (channels[0].empty()) return plain_paper;
    const auto middle = [](std::vector<std::uint8_t>& values) {
        const auto at = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
        std::nth_element(values.begin(), at, values.end());
        return *at;
    };
    return {middle(channels[0]), middle(channels[1]), middle(channels[2])};
}

}  // namespace

void burn_redactions_into_image(RgbImage& image, std::span<const RedactionArea> areas) {
    if (image.empty()) return;
    for (const auto& area : areas) {
        const auto columns = covered_pixels(area.rect.x0, area.rect.x1, image.width());
        const auto rows = covered_pixels(area.rect.y0, area.rect.y1, image.height());
        const auto color =
            area.kind == RedactionStyle::PaperColor ? paper_around(image, columns, rows) : redaction_black;
        for (auto y = rows.begin; y < rows.end; ++y) {
            const auto row = image.row(y);
            for (auto x = columns.begin; x < columns.end; ++x) {
                row[std::size_t{x} * 3] = color.r;
                row[std::size_t{x} * 3 + 1] = color.g;
                row[std::size_t{x} * 3 + 2] = color.b;
            }
        }
    }
}

}  // namespace lumora::pdf_ops
