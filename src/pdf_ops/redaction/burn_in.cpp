/*
 * Paints redactions into the pixels of a page picture, in black or in the colour of the
 * surrounding paper. burn_redactions_into_image brings each area into bounds with painted_rect,
 * scales it to pixels and passes it on as a polygon. burn_polygon_into_image chooses the colour
 * first, then fills the polygon row by row. Wherever a pixel is touched only in part,
 * covered_pixels rounds outward, so that it is painted whole.
 */
#include "pdf_ops/redaction/burn_in.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

#include "base/numbers.h"

namespace lumora::pdf_ops {
namespace {

constexpr float least_side = 0.004f;
constexpr RgbColor redaction_black{18, 18, 18};
constexpr RgbColor plain_paper{252, 252, 252};
constexpr std::uint32_t ring_width = 6;  // pixels
// The weights for red, green and blue below add up to 1000, so a grey of 144 gives 144000 and is
// ink, while 145 gives 145000 and is paper.
constexpr int lightest_ink = 144'999;    // thousandths of a grey level

struct Span {
    std::uint32_t begin = 0;
    std::uint32_t end = 0;
};

Span covered_pixels(float low, float high, std::uint32_t size) {
    // Rounds outward: 10.1 to 30.1 becomes 10 to 31, the end being exclusive. The start is held at
    // the last pixel and at least one pixel is returned, even for an empty stretch. `size` must
    // not be 0, or size - 1 would wrap around.
    const auto begin = std::min(to_integer<std::uint32_t>(std::floor(low)), size - 1);
    const auto end = to_integer<std::uint32_t>(std::ceil(high));
    return {begin, end > begin ? std::min(end, size) : begin + 1};
}

RgbColor paper_around(const RgbImage& image, Span columns, Span rows) {
    // Steps back without going below zero, which an unsigned number can't hold: 10 gives 4, and 4
    // gives 0.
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
        // Level with the area, only the strips to its left and right are read; its own pixels
        // would bring in what is to be hidden.
        if (y >= rows.begin && y < rows.end) {
            take(y, left, columns.begin);
            take(y, columns.end, right);
        } else {
            take(y, left, right);
        }
    }
    if (channels[0].empty()) return plain_paper;
    const auto middle = [](std::vector<std::uint8_t>& values) {
        // The upper middle value resists stray pixels better than a mean. The channels are judged
        // apart, so the result may be a colour that no single pixel has.
        const auto at = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
        std::nth_element(values.begin(), at, values.end());
        return *at;
    };
    return {middle(channels[0]), middle(channels[1]), middle(channels[2])};
}

// Where a polygon lies between two heights.
Span covered_columns(const Polygon& polygon, float top, float bottom, std::uint32_t width) {
    // Starts as an empty stretch, so if no edge meets the band, the test at the end fails and no
    // column is returned.
    float low = std::numeric_limits<float>::infinity(), high = -low;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        if (a.y > b.y) std::swap(a, b);
        if (b.y < top || a.y > bottom) continue;
        const auto x_at = [&](float y) { return a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y); };
        // Dividing by the height of a level edge would be dividing by zero, so both of its ends
        // are taken as they are. Other edges are cut to the band first: from (0, 0) to (10, 10),
        // the band 3 to 4 gives x from 3 to 4.
        const bool level = !(b.y > a.y);
        const auto [left, right] =
            std::minmax({level ? a.x : x_at(std::max(a.y, top)), level ? b.x : x_at(std::min(b.y, bottom))});
        low = std::min(low, left);
        high = std::max(high, right);
    }
    // Written as a negation so that a comparison with something that is not a number also ends
    // here.
    if (!(high > 0 && low < static_cast<float>(width))) return {};
    return covered_pixels(low, high, width);
}

}  // namespace

NormRect painted_rect(const NormRect& area) {
    // An end that is not a number covers up to the edge.
    const auto from = [](float low) { return std::isnan(low) ? 0 : clamp_to(low, 0.0f, 0.99f); };
    const auto to = [](float low, float high) {
        return std::isnan(high) ? 1 : clamp_to(high, low + least_side, 1.0f);
    };
    const float x0 = from(area.x0), y0 = from(area.y0);
    return {x0, y0, to(x0, area.x1), to(y0, area.y1)};
}

void burn_polygon_into_image(RgbImage& image, const Polygon& place, RedactionStyle kind) {
    const Box box = polygon_box(place);
    const auto width = static_cast<float>(image.width()), height = static_cast<float>(image.height());
    // A polygon wholly outside is dropped here; otherwise covered_pixels would move it onto the
    // nearest edge and paint there.
    if (image.empty() || !(box.x1 > 0 && box.y1 > 0 && box.x0 < width && box.y0 < height)) return;
    const Span rows = covered_pixels(box.y0, box.y1, image.height());
    // The colour has to be taken before the first pixel is painted. It comes from around the
    // upright box of the polygon, so the corners that an askew one leaves free are not read.
    const RgbColor color = kind == RedactionStyle::PaperColor
                               ? paper_around(image, covered_pixels(box.x0, box.x1, image.width()), rows)
                               : redaction_black;
    for (auto y = rows.begin; y < rows.end; ++y) {
        const auto top = static_cast<float>(y);
        // Each row gets the columns that the polygon touches anywhere between the row's upper and
        // lower border.
        const Span columns = covered_columns(place, top, top + 1, image.width());
        const auto row = image.row(y);
        for (auto x = columns.begin; x < columns.end; ++x) {
            row[std::size_t{x} * 3] = color.r;
            row[std::size_t{x} * 3 + 1] = color.g;
            row[std::size_t{x} * 3 + 2] = color.b;
        }
    }
}

void burn_redactions_into_image(RgbImage& image, std::span<const RedactionArea> areas) {
    const auto width = static_cast<float>(image.width()), height = static_cast<float>(image.height());
    for (const auto& area : areas) {
        const auto [x0, y0, x1, y1] = painted_rect(area.rect);
        burn_polygon_into_image(image, box_polygon({x0 * width, y0 * height, x1 * width, y1 * height}),
                                area.kind);
    }
}

}  // namespace lumora::pdf_ops
