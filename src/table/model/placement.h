#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "base/geometry.h"
#include "store/records.h"

// Where lines, regions and tables of one page lie to each other.
namespace lumora::table {

// Share of the smaller box that both cover. An area below one pixel counts as one.
[[nodiscard]] float overlap_ratio(const Box& a, const Box& b);

// The part of the page to show the table model for a region, a little larger than the
// region. None when a found table covers more than 55 % of it or when it is too small.
[[nodiscard]] std::optional<PixelRect> select_slanet_region_rect(const Polygon& region,
                                                                 std::span<const Table> found,
                                                                 std::uint32_t page_width,
                                                                 std::uint32_t page_height);

// The line in the pixels of the cut-out; none when its centre lies outside.
[[nodiscard]] std::optional<Line> take_line_into_region(const Line& line, const PixelRect& rect);

// Whether the line's centre keeps more than 6 pixels of distance from every table.
[[nodiscard]] bool is_line_outside_tables_with_margin(const Line& line, std::span<const Table> tables);

}  // namespace lumora::table
