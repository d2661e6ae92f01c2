#include "pdf_ops/clean/scan_borders.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace lumora::pdf_ops {
namespace {

// A row or column of pixels.
struct LineInk {
    float ink_fraction = 0;
    float mean_brightness = 255;

    [[nodiscard]] bool opens_border() const { return ink_fraction >= 0.35f || mean_brightness < 125; }
    [[nodiscard]] bool is_border() const { return ink_fraction >= 0.22f || mean_brightness < 150; }
    [[nodiscard]] bool is_clean() const { return ink_fraction < 0.08f && mean_brightness > 180; }
};

class Borders {
  public:
    explicit Borders(const RgbImage& page) : page_(page) {
        const std::uint32_t longer = std::max(page.width(), page.height());
        step_ = longer < 500 ? 1 : std::min(longer / 500, 4u);
    }

    // How many pixels deep the band at one edge is. One without an end is a picture.
    [[nodiscard]] std::uint32_t depth(bool columns, bool from_end) const {
        const std::uint32_t size = columns ? page_.width() : page_.height();
        const auto limit = static_cast<std::uint32_t>(std::lround(static_cast<float>(size) * 0.22f));
        const auto line = [&](std::uint32_t i) { return measure(columns, from_end ? size - 1 - i : i); };
        if (limit == 0 || !(line(0).opens_border() || line(1).opens_border())) return 0;
        std::uint32_t depth = 0;
        for (std::uint32_t i = 0, clean = 0; i < limit && clean < 3; ++i) {
            const LineInk ink = line(i);
            clean = ink.is_clean() ? clean + 1 : 0;
            if (ink.is_border()) depth = i + 1;
        }
        return depth == limit ? 0 : depth;
    }

  private:
    // Without its ends, where the bands of the other edges lie.
    [[nodiscard]] LineInk measure(bool column, std::uint32_t at) const {
        const std::uint32_t length = column ? page_.height() : page_.width();
        std::uint32_t count = 0, dark = 0, brightness = 0;
        for (std::uint32_t i = length / 12; i < length - length / 12; i += step_) {
            const auto* pixel =
                column ? &page_.row(i)[std::size_t{at} * 3] : &page_.row(at)[std::size_t{i} * 3];
            const int luma = 299 * pixel[0] + 587 * pixel[1] + 114 * pixel[2];
            ++count;
            dark += luma < 120'000;
            brightness += static_cast<std::uint32_t>(luma / 1000);
        }
        if (count == 0) return {};
        return {static_cast<float>(dark) / static_cast<float>(count),
                static_cast<float>(brightness) / static_cast<float>(count)};
    }

    const RgbImage& page_;
    std::uint32_t step_ = 1;
};

}  // namespace

std::optional<SourceRect> detect_scan_border_margins(const RgbImage& page) {
    if (page.width() < 80 || page.height() < 80) return {};
    const Borders borders(page);
    const auto share = [&](bool columns, bool from_end) {
        const std::uint32_t size = columns ? page.width() : page.height();
        return static_cast<float>(borders.depth(columns, from_end)) / static_cast<float>(size);
    };
    const float left = share(true, false), right = share(true, true);
    const float top = share(false, false), bottom = share(false, true);
    if (std::max({left, right, top, bottom}) < 0.008f) return {};
    return SourceRect{left, top, 1 - right, 1 - bottom};
}

}  // namespace lumora::pdf_ops
