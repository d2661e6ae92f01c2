#include "pdf_ops/clean/sheet_plan.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace lumora::pdf_ops {
namespace {

Box whole(double width, double height) {
    return {0, 0, static_cast<float>(width), static_cast<float>(height)};
}

}  // namespace

SheetPlan SheetPlan::of_page(std::uint32_t width, std::uint32_t height) {
    SheetPlan plan{.page_width = double(width),
                   .page_height = double(height),
                   .width = double(width),
                   .height = double(height)};
    plan.shown = plan.kept = whole(width, height);
    return plan;
}

void SheetPlan::cut(const PixelRect& part) {
    // Right angles are undone by turning the other way.
    const auto on_page = [&](double x, double y) {
        x -= moved[4], y -= moved[5];
        return Point{static_cast<float>(moved[0] * x + moved[1] * y),
                     static_cast<float>(moved[2] * x + moved[3] * y)};
    };
    const Point a = on_page(part.x, part.y), b = on_page(part.x + part.width, part.y + part.height);
    shown = {std::max(shown.x0, std::min(a.x, b.x)), std::max(shown.y0, std::min(a.y, b.y)),
             std::min(shown.x1, std::max(a.x, b.x)), std::min(shown.y1, std::max(a.y, b.y))};
    moved[4] -= part.x, moved[5] -= part.y;
    width = part.width, height = part.height;
    kept = whole(width, height);
}

void SheetPlan::turn(double degrees, std::uint32_t new_width, std::uint32_t new_height) {
    const double angle = degrees * std::numbers::pi / 180;
    const bool upright = std::fmod(degrees, 90) == 0;  // without the hair that sine and cosine are off
    const double sine = upright ? std::round(std::sin(angle)) : std::sin(angle);
    const double cosine = upright ? std::round(std::cos(angle)) : std::cos(angle);
    const auto [a, b, c, d, e, f] = moved;
    const double x = e - width / 2, y = f - height / 2;
    moved = {cosine * a - sine * b,
             sine * a + cosine * b,
             cosine * c - sine * d,
             sine * c + cosine * d,
             cosine * x - sine * y + new_width / 2.0,
             sine * x + cosine * y + new_height / 2.0};
    width = new_width, height = new_height;
    kept = whole(width, height);
}

void SheetPlan::move_part(const PixelRect& part, int x, int y, std::uint32_t new_width,
                          std::uint32_t new_height) {
    moved[4] += x - part.x, moved[5] += y - part.y;
    width = new_width, height = new_height;
    const auto left = static_cast<float>(x), top = static_cast<float>(y);
    kept = {left, top, left + static_cast<float>(part.width), top + static_cast<float>(part.height)};
}

}  // namespace lumora::pdf_ops
