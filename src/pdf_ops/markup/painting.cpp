#include "pdf_ops/markup/painting.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace lumora::pdf_ops {
namespace {

// Pixels from start up to, not including, end.
struct Pixels {
    std::uint32_t start = 0;
    std::uint32_t end = 0;
};

// At least one pixel wherever the stretch has a length or lies on one.
Pixels pixels_between(float from, float to, std::uint32_t side) {
    const auto last = static_cast<float>(side) - 1;
    return {static_cast<std::uint32_t>(std::clamp(std::floor(from), 0.0f, last)),
            static_cast<std::uint32_t>(std::clamp(std::ceil(to), 0.0f, last + 1))};
}

void tint(RgbImage& image, Pixels columns, Pixels rows, RgbColor color) {
    constexpr float strength = 0.42f;
    std::array<std::array<std::uint8_t, 256>, 3> tinted;  // every value of each channel
    const std::uint8_t channels[] = {color.r, color.g, color.b};
    for (std::size_t c = 0; c < 3; ++c) {
        const float factor = 1 - strength * (1 - channels[c] / 255.0f);
        for (std::size_t v = 0; v < 256; ++v)
            tinted[c][v] = static_cast<std::uint8_t>(std::round(static_cast<float>(v) * factor));
    }
    for (std::uint32_t y = rows.start; y < rows.end; ++y) {
        std::uint8_t* pixel = image.row(y).data() + std::size_t{columns.start} * 3;
        for (std::uint32_t x = columns.start; x < columns.end; ++x, pixel += 3)
            for (std::size_t c = 0; c < 3; ++c) pixel[c] = tinted[c][pixel[c]];
    }
}

void fill(RgbImage& image, Pixels columns, Pixels rows, RgbColor color) {
    for (std::uint32_t y = rows.start; y < rows.end; ++y) {
        std::uint8_t* pixel = image.row(y).data() + std::size_t{columns.start} * 3;
        for (std::uint32_t x = columns.start; x < columns.end; ++x, pixel += 3) {
            pixel[0] = color.r;
            pixel[1] = color.g;
            pixel[2] = color.b;
        }
    }
}

// The rows of a line through or under text, from its upper to its lower edge in pixels.
Pixels line_rows(TextMarkKind kind, float top, float bottom, std::uint32_t height) {
    const float text_height = std::max(2.0f, bottom - top);
    const float center = kind == TextMarkKind::StrikeThrough ? top + 0.53f * text_height  //
                                                             : bottom + 0.08f * text_height;
    const float half = std::clamp(0.06f * text_height, 0.7f, 2.2f);
    Pixels rows = pixels_between(center - half, center + half, height);
    rows.end = std::max(rows.end, rows.start + 1);
    return rows;
}

}  // namespace

void paint_markup_on_image(RgbImage& image, std::span<const TextMark> marks) {
    if (image.empty()) return;
    const auto width = static_cast<float>(image.width()), height = static_cast<float>(image.height());
    const auto on_page = [](float value) { return value > 0 ? std::min(value, 1.0f) : 0.0f; };
    for (const TextMark& mark : marks) {
        for (const NormRect& rect : mark.rects) {
            const Pixels columns =
                pixels_between(on_page(rect.x0) * width, on_page(rect.x1) * width, image.width());
            const float top = on_page(rect.y0) * height, bottom = on_page(rect.y1) * height;
            if (columns.start >= columns.end) continue;
            if (mark.kind == TextMarkKind::Highlight)
                tint(image, columns, pixels_between(top, bottom, image.height()), mark.color);
            else
                fill(image, columns, line_rows(mark.kind, top, bottom, image.height()), mark.color);
        }
    }
}

}  // namespace lumora::pdf_ops
