#include "table/record/regions.h"

#include <algorithm>

namespace lumora::table {

bool is_text_role(LayoutRole role) {
    return role == LayoutRole::Title || role == LayoutRole::Heading || role == LayoutRole::Paragraph ||
           role == LayoutRole::Header || role == LayoutRole::Footer;
}

bool any_region_contains_center(std::span<const LayoutRegion* const> regions, const Polygon& polygon) {
    const Point center = polygon_center(polygon);
    return std::ranges::any_of(
        regions, [&](const LayoutRegion* region) { return polygon_contains(region->polygon, center); });
}

}  // namespace lumora::table
