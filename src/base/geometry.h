#pragma once

#include <array>
#include <cstdint>

namespace lumora {

// Page-image pixels, origin top left, y downwards.
struct Point {
    float x = 0;
    float y = 0;
    bool operator==(const Point&) const = default;
};

// Top left, top right, bottom right, bottom left in reading direction: on a page that
// stands on its head the first point lies at the bottom right of the picture.
using Polygon = std::array<Point, 4>;

// Upright box between two corners, in floats.
struct Box {
    float x0 = 0;
    float y0 = 0;
    float x1 = 0;
    float y1 = 0;

    [[nodiscard]] float width() const { return x1 - x0; }
    [[nodiscard]] float height() const { return y1 - y0; }
    [[nodiscard]] Point center() const { return {(x0 + x1) / 2, (y0 + y1) / 2}; }
    [[nodiscard]] bool contains(Point p) const { return p.x >= x0 && p.x <= x1 && p.y >= y0 && p.y <= y1; }
    bool operator==(const Box&) const = default;
};

// Whole pixels: covers x .. x + width - 1.
struct PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    [[nodiscard]] bool empty() const { return width <= 0 || height <= 0; }
    bool operator==(const PixelRect&) const = default;
};

[[nodiscard]] inline Box to_box(const PixelRect& r) {
    return {static_cast<float>(r.x), static_cast<float>(r.y), static_cast<float>(r.x + r.width),
            static_cast<float>(r.y + r.height)};
}

// Smallest box around the four points; coordinates that are not numbers are skipped.
[[nodiscard]] Box polygon_box(const Polygon& polygon);

// Mean of the four points.
[[nodiscard]] Point polygon_center(const Polygon& polygon);

[[nodiscard]] Polygon box_polygon(const Box& box);

// Even-odd test. A point exactly on an edge may fall either way.
[[nodiscard]] bool polygon_contains(const Polygon& polygon, Point p);

[[nodiscard]] Box united(const Box& a, const Box& b);

// Length that two intervals share; 0 when they are apart.
[[nodiscard]] float shared_length(float a0, float a1, float b0, float b1);

// Area that two boxes share.
[[nodiscard]] float shared_area(const Box& a, const Box& b);

// The whole pixels that a box touches, cut to an image.
[[nodiscard]] PixelRect pixels_of(const Box& box, std::uint32_t image_width, std::uint32_t image_height);

}  // namespace lumora
