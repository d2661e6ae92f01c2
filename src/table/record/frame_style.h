#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "store/records.h"

namespace lumora::table {

// How the outline of a table is drawn; stored in its HTML as the attribute data-frame.
enum class FrameStyle : std::uint8_t {
    None,          // an ordinary ruled grid, or unknown: no attribute
    Box,           // one frame around text
    HalfBordered,  // without rules but for one along its top or bottom
    Borderless,
};

// The HTML with the attribute in its opening tag. Set it once, on a finished "<table>...".
[[nodiscard]] std::string set_table_frame_attribute(std::string_view html, FrameStyle style);

[[nodiscard]] FrameStyle parse_frame_style(std::string_view html);

[[nodiscard]] bool has_box_or_borderless_frame(const Table& table);

// What the ids of tables tell of how they were found.
inline constexpr std::string_view borderless_id_mark = "-tbl-bdless-";
inline constexpr std::string_view model_id_mark = "-slanet-";

}  // namespace lumora::table
