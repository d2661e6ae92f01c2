#include "table/model/placement.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "words/word_records.h"

namespace lumora::table {
namespace {

int pixel_within(float value, std::uint32_t limit) {
    return clamp_to(to_integer<int>(value), 0, static_cast<int>(limit));
}

}  // namespace

float overlap_ratio(const Box& a, const Box& b) {
    const auto area = [](const Box& box) { return std::max(box.width() * box.height(), 1.0f); };
    return shared_area(a, b) / std::min(area(a), area(b));
}

std::optional<PixelRect> select_slanet_region_rect(const Polygon& region, std::span<const Table> found,
                                                   std::uint32_t page_width, std::uint32_t page_height) {
    constexpr float margin = 12;
    const Box box = polygon_box(region);
    const float covered_limit = 0.55f * box.width() * box.height();
    const bool covered = std::ranges::any_of(found, [&](const Table& table) {
        return shared_area(polygon_box(table.polygon), box) > covered_limit;
    });
    if (covered) return std::nullopt;
    const int x0 = pixel_within(std::floor(box.x0 - margin), page_width);
    const int y0 = pixel_within(std::floor(box.y0 - margin), page_height);
    const int x1 = pixel_within(std::ceil(box.x1 + margin), page_width);
    const int y1 = pixel_within(std::ceil(box.y1 + margin), page_height);
    if (x1 - x0 < 100 || y1 - y0 < 60) return std::nullopt;
    return PixelRect{x0, y0, x1 - x0, y1 - y0};
}

std::optional<Line> take_line_into_region(const Line& line, const PixelRect& rect) {
    const Box area = to_box(rect);
    if (!area.contains(polygon_center(line.polygon))) return std::nullopt;
    Line moved = line;
    map_line(moved, [&](Point p) { return Point{p.x - area.x0, p.y - area.y0}; });
    return moved;
}

bool is_line_outside_tables_with_margin(const Line& line, std::span<const Table> tables) {
    constexpr float margin = 6;
    const Point center = polygon_center(line.polygon);
    return std::ranges::none_of(tables, [&](const Table& table) {
        const Box box = polygon_box(table.polygon);
        return Box{box.x0 - margin, box.y0 - margin, box.x1 + margin, box.y1 + margin}.contains(center);
    });
}

}  // namespace lumora::table
