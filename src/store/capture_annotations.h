#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "base/geometry.h"
#include "store/overlays.h"

// What a user draws on a captured picture, in pixels of the whole picture.
namespace lumora {

struct ArrowAnnotation {
    Point from;
    Point to;
    float stroke_width = 0;
    RgbColor color;
    bool operator==(const ArrowAnnotation&) const = default;
};
struct RectangleAnnotation {
    Point corner;
    Point opposite;
    float stroke_width = 0;
    RgbColor color;
    bool operator==(const RectangleAnnotation&) const = default;
};
struct TextMarkAnnotation {
    std::vector<Box> rects;
    TextMarkKind kind = TextMarkKind::Highlight;
    RgbColor color;
    bool operator==(const TextMarkAnnotation&) const = default;
};
struct PenAnnotation {
    std::vector<Point> points;
    float stroke_width = 0;
    RgbColor color;
    bool operator==(const PenAnnotation&) const = default;
};
struct TextAnnotation {
    std::string text;
    Point position;  // left edge and top of the first line
    float font_size = 0;
    RgbColor color;
    bool operator==(const TextAnnotation&) const = default;
};
struct PixelateAnnotation {
    std::uint32_t x0 = 0;
    std::uint32_t y0 = 0;
    std::uint32_t x1 = 0;
    std::uint32_t y1 = 0;
    std::uint32_t block_size = 0;
    bool operator==(const PixelateAnnotation&) const = default;
};
struct StepNumberAnnotation {
    Point center;
    std::uint32_t number = 0;
    RgbColor color;
    bool operator==(const StepNumberAnnotation&) const = default;
};

using CaptureAnnotation =
    std::variant<ArrowAnnotation, RectangleAnnotation, TextMarkAnnotation, PenAnnotation, TextAnnotation,
                 PixelateAnnotation, StepNumberAnnotation>;

}  // namespace lumora
