#pragma once

#include <span>

#include "store/records.h"

namespace lumora::table {

[[nodiscard]] bool is_text_role(LayoutRole role);  // Title, Heading, Paragraph, Header, Footer

// Whether the centre of a polygon lies inside one of the regions.
[[nodiscard]] bool any_region_contains_center(std::span<const LayoutRegion* const> regions,
                                              const Polygon& polygon);

}  // namespace lumora::table
