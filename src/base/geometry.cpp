#include "base/geometry.h"

#include <cmath>
#include <limits>

#include "base/numbers.h"

namespace lumora {

Box polygon_box(const Polygon& polygon) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    Box box{infinity, infinity, -infinity, -infinity};
    for (const Point& p : polygon) {
        box.x0 = std::fmin(box.x0, p.x);
        box.y0 = std::fmin(box.y0, p.y);
        box.x1 = std::fmax(box.x1, p.x);
        box.y1 = std::fmax(box.y1, p.y);
    }
    return box;
}

Point polygon_center(const Polygon& p) {
    return {(p[0].x + p[1].x + p[2].x + p[3].x) / 4, (p[0].y + p[1].y + p[2].y + p[3].y) / 4};
}

Polygon box_polygon(const Box& b) {
    return {{{b.x0, b.y0}, {b.x1, b.y0}, {b.x1, b.y1}, {b.x0, b.y1}}};
}

bool polygon_contains(const Polygon& polygon, Point p) {
    bool inside = false;
    Point a = polygon[3];
    for (const Point& b : polygon) {
        if ((b.y > p.y) != (a.y > p.y) && p.x < (a.x - b.x) * (p.y - b.y) / (a.y - b.y) + b.x)
            inside = !inside;
        a = b;
    }
    return inside;
}

Box united(const Box& a, const Box& b) {
    return {std::fmin(a.x0, b.x0), std::fmin(a.y0, b.y0), std::fmax(a.x1, b.x1), std::fmax(a.y1, b.y1)};
}

float shared_length(float a0, float a1, float b0, float b1) {
    return std::fmax(0.0f, std::fmin(a1, b1) - std::fmax(a0, b0));
}

float shared_area(const Box& a, const Box& b) {
    return shared_length(a.x0, a.x1, b.x0, b.x1) * shared_length(a.y0, a.y1, b.y0, b.y1);
}

PixelRect pixels_of(const Box& box, std::uint32_t image_width, std::uint32_t image_height) {
    const int w = static_cast<int>(image_width), h = static_cast<int>(image_height);
    const int x0 = clamp_to(to_integer<int>(std::floor(box.x0)), 0, w);
    const int y0 = clamp_to(to_integer<int>(std::floor(box.y0)), 0, h);
    const int x1 = clamp_to(to_integer<int>(std::ceil(box.x1)), x0, w);
    const int y1 = clamp_to(to_integer<int>(std::ceil(box.y1)), y0, h);
    return {x0, y0, x1 - x0, y1 - y0};
}

}  // namespace lumora
