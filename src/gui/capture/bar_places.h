#pragma once

#include "base/geometry.h"

// Where tools and actions stand around the chosen region, in widget units of the screen that it is on.
namespace lumora::gui {

inline constexpr int bar_margin = 4, bar_gap = 3, bar_button_width = 30, bar_button_height = 28;
inline constexpr int read_button_width = 58, bar_separator = 9, color_size = 8;
inline constexpr int tool_count = 10;

struct BarPlaces {
    PixelRect tools;    // a column beside the region
    PixelRect actions;  // a row below it
    PixelRect reading;  // the panel with the text that was read
};

// `action_count` includes the wide button that reads.
[[nodiscard]] BarPlaces place_bars(const PixelRect& region, int screen_width, int screen_height,
                                   int action_count);

}  // namespace lumora::gui
