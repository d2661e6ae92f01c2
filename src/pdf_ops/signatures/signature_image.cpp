#include "pdf_ops/signatures/signature_image.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "store/image_file.h"
#include "store/image_formats.h"

namespace lumora::pdf_ops {
namespace {

using Color = std::array<float, 3>;

constexpr std::uint32_t tile_side = 24;
constexpr Color usual_paper{250, 250, 250};

// The same share of each channel for itself: the values need not come from one pixel.
template <typename T>
using Channels = std::array<std::vector<T>, 3>;

template <typename T>
Color pick(Channels<T>& values, std::size_t rank) {
    Color color{};
    for (std::size_t c = 0; c < 3; ++c) {
        const auto at = values[c].begin() + static_cast<std::ptrdiff_t>(rank);
        std::nth_element(values[c].begin(), at, values[c].end());
        color[c] = static_cast<float>(*at);
    }
    return color;
}

// The colour of the paper all over a picture, known at the centres of square tiles.
class PaperGrid {
  public:
    explicit PaperGrid(const RgbImage& picture)
        : columns_((picture.width() + tile_side - 1) / tile_side),
          rows_((picture.height() + tile_side - 1) / tile_side),
          tiles_(std::size_t{columns_} * rows_, usual_paper) {
        std::vector<std::size_t> covered;
        Channels<float> known;
        for (std::size_t i = 0; i < tiles_.size(); ++i) {
            if (sample(picture, i))
                for (std::size_t c = 0; c < 3; ++c) known[c].push_back(tiles_[i][c]);
            else
                covered.push_back(i);
        }
        if (known[0].empty()) return;
        const Color typical = pick(known, known[0].size() / 2);
        for (const std::size_t i : covered) tiles_[i] = typical;
    }

    // The paper along a row of pixels, blended between the rows of tiles above and below.
    void blend_row(std::uint32_t y, std::vector<Color>& tiles) const {
        const auto [upper, lower, weight] = neighbours(y, rows_);
        tiles.resize(columns_);
        for (std::size_t x = 0; x < columns_; ++x)
            tiles[x] = blend(tiles_[upper * columns_ + x], tiles_[lower * columns_ + x], weight);
    }

    [[nodiscard]] static Color at(const std::vector<Color>& row, std::uint32_t x) {
        const auto [left, right, weight] = neighbours(x, row.size());
        return blend(row[left], row[right], weight);
    }

  private:
    struct Neighbours {
        std::size_t before;
        std::size_t after;
        float weight;
    };

    static Neighbours neighbours(std::uint32_t pixel, std::size_t tiles) {
        const float place = (static_cast<float>(pixel) + 0.5f) / tile_side - 0.5f;
        const auto before = std::min(static_cast<std::size_t>(std::max(place, 0.0f)), tiles - 1);
        return {before, std::min(before + 1, tiles - 1),
                std::clamp(place - static_cast<float>(before), 0.0f, 1.0f)};
    }

    static Color blend(const Color& a, const Color& b, float weight) {
        Color mixed{};
        for (std::size_t c = 0; c < 3; ++c) mixed[c] = (1 - weight) * a[c] + weight * b[c];
        return mixed;
    }

    // False when ink or something dark covers the tile.
    bool sample(const RgbImage& picture, std::size_t tile) {
        const auto x0 = static_cast<std::uint32_t>(tile % columns_) * tile_side;
        const auto y0 = static_cast<std::uint32_t>(tile / columns_) * tile_side;
        Channels<std::uint8_t> light;
        for (std::uint32_t y = y0; y < std::min(y0 + tile_side, picture.height()); ++y) {
            const std::uint8_t* p = picture.row(y).data() + std::size_t{x0} * 3;
            for (std::uint32_t x = x0; x < std::min(x0 + tile_side, picture.width()); ++x, p += 3) {
                const auto [low, high] = std::minmax({p[0], p[1], p[2]});
                if (299 * p[0] + 587 * p[1] + 114 * p[2] < 135'000 || high - low >= 33) continue;
                for (std::size_t c = 0; c < 3; ++c) light[c].push_back(p[c]);
            }
        }
        if (light[0].empty()) return false;
        const std::size_t last = light[0].size() - 1;
        const auto rank = static_cast<std::size_t>(std::round(static_cast<float>(last) * 0.72f));
        tiles_[tile] = pick(light, std::min(rank, last));
        return true;
    }

    std::size_t columns_;
    std::size_t rows_;
    std::vector<Color> tiles_;
};

struct InkRamp {
    float threshold;  // contrast up to which all is paper
    float width;      // further contrast at which ink covers fully

    explicit InkRamp(float strength) {
        const float s = std::isfinite(strength) ? std::clamp(strength, 0.25f, 2.5f) : 1;
        threshold = std::clamp(26 / s, 8.0f, 75.0f);
        width = std::max(32 / std::sqrt(s), 12.0f);
    }
};

// Ink is darker than its paper, or of another colour: yellow on white is hardly darker. It keeps
// its hue and becomes a little darker.
void take_ink(const std::uint8_t* in, const Color& paper, const InkRamp& ramp, std::uint8_t* out) {
    const Color less{paper[0] - in[0], paper[1] - in[1], paper[2] - in[2]};
    const float darker = 0.299f * less[0] + 0.587f * less[1] + 0.114f * less[2];
    const float other = std::max({std::abs(less[0]), std::abs(less[1]), std::abs(less[2])});
    const float contrast = std::max({darker, 0.0f, 0.85f * other});
    const float t = std::clamp((contrast - ramp.threshold) / ramp.width, 0.0f, 1.0f);
    const auto alpha = static_cast<std::uint8_t>(std::round(255 * t * t * (3 - 2 * t)));
    if (alpha == 0) return;
    for (std::size_t c = 0; c < 3; ++c)
        out[c] = std::min(in[c], to_integer<std::uint8_t>(255 - 1.15f * std::max(less[c], 0.0f)));
    out[3] = alpha;
}

}  // namespace

RgbaImage extract_signature_ink(const RgbImage& picture, float strength) {
    if (picture.empty()) return {};
    auto ink = RgbaImage::create(picture.width(), picture.height(), 0);
    if (!ink) return {};
    const PaperGrid grid(picture);
    const InkRamp ramp(strength);
    std::vector<Color> paper;
    for (std::uint32_t y = 0; y < picture.height(); ++y) {
        grid.blend_row(y, paper);
        const std::uint8_t* in = picture.row(y).data();
        std::uint8_t* out = ink->row(y).data();
        for (std::uint32_t x = 0; x < picture.width(); ++x, in += 3, out += 4)
            take_ink(in, PaperGrid::at(paper, x), ramp, out);
    }
    return crop_signature_to_ink(*ink, 6);
}

RgbaImage crop_signature_to_ink(const RgbaImage& image, std::uint32_t margin) {
    constexpr std::uint8_t faintest = 17;
    std::uint32_t x0 = image.width(), y0 = image.height(), x1 = 0, y1 = 0;  // ends are not included
    for (std::uint32_t y = 0; y < image.height(); ++y) {
        const auto row = image.row(y);
        for (std::uint32_t x = 0; x < image.width(); ++x) {
            if (row[std::size_t{x} * 4 + 3] <= faintest) continue;
            x0 = std::min(x0, x);
            x1 = std::max(x1, x + 1);
            y0 = std::min(y0, y);
            y1 = y + 1;
        }
    }
    if (x1 == 0) return image.clone();
    const auto widen = [margin](std::uint32_t& from, std::uint32_t& to, std::uint32_t side) {
        from -= std::min(from, margin);
        to += std::min(side - to, margin);
    };
    widen(x0, x1, image.width());
    widen(y0, y1, image.height());
    RgbaImage part = RgbaImage::create(x1 - x0, y1 - y0).value();
    for (std::uint32_t y = 0; y < part.height(); ++y)
        std::ranges::copy(image.row(y0 + y).subspan(std::size_t{x0} * 4, part.stride()), part.row(y).begin());
    return part;
}

Result<RgbImage> read_clipboard_image(const std::function<Result<RgbaImage>()>& clipboard) {
    const auto copied = clipboard();
    if (!copied) return fail("Clipboard hiện tại không chứa ảnh", copied.error());
    if (copied->empty()) return fail("Ảnh trong Clipboard có kích thước rỗng");
    RgbImage image = TRY(RgbImage::create(copied->width(), copied->height()));
    const std::uint8_t* in = copied->data();
    for (std::uint8_t *out = image.data(), *end = out + image.bytes().size(); out != end; out += 3, in += 4)
        for (std::size_t c = 0; c < 3; ++c) out[c] = over_white(in[c], in[3]);
    return image;
}

Result<std::string> encode_signature_png(const RgbaImage& image) {
    return encode_png(image);
}

Result<RgbaImage> decode_png_to_rgba(std::string_view bytes) {
    return decode_image_with_alpha(bytes);
}

}  // namespace lumora::pdf_ops
