#pragma once

#include <algorithm>
#include <span>

#include "store/records.h"

namespace lumora::table {

[[nodiscard]] inline bool is_text_role(LayoutRole role) {
    return role == LayoutRole::Title || role == LayoutRole::Heading || role == LayoutRole::Paragraph ||
           role == LayoutRole::Header || role == LayoutRole::Footer;
}

// Whether the centre of a polygon lies inside one of the regions.
[[nodiscard]] inline bool any_region_contains_center(std::span<const LayoutRegion* const> regions,
                                                     const Polygon& polygon) {
    const auto holds = [center = polygon_center(polygon)](const LayoutRegion* region) {
        return polygon_contains(region->polygon, center);
    };
    return std::ranges::any_of(regions, holds);
}

}  // namespace lumora::table
