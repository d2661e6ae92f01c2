#pragma once

#include <span>

#include "store/records.h"

namespace lumora::table {

// Whether the centre of a polygon lies inside one of the regions.
[[nodiscard]] bool any_region_contains_center(std::span<const LayoutRegion* const> regions,
                                              const Polygon& polygon);

}  // namespace lumora::table
