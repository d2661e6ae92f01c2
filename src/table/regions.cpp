#include "table/regions.h"

#include <algorithm>

namespace lumora::table {

bool any_region_contains_center(std::span<const LayoutRegion* const> regions, const Polygon& polygon) {
    const Point center = polygon_center(polygon);
    return std::ranges::any_of(
        regions, [&](const LayoutRegion* region) { return polygon_contains(region->polygon, center); });
}

}  // namespace lumora::table
