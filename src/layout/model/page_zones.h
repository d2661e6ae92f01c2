#pragma once

#include <cmath>

#include "base/geometry.h"

// Where things stand on an office page, the same for every step that asks.
namespace lumora::layout {

// A letterhead begins above this share of the page's height.
inline constexpr float letterhead_end = 0.28f;

[[nodiscard]] inline bool in_letterhead(float top, float page_height) {
    return top < letterhead_end * page_height;
}

// The names of the authority and the state stand above this; signatures and headings of the text below.
[[nodiscard]] inline bool in_head(float y, float page_height) {
    return y < 0.18f * page_height;
}

// The most space, in lines, that is left for a signature.
inline constexpr float signature_room = 8.5f;

// People centre by eye, and scans lie a little askew.
[[nodiscard]] inline bool is_centered(float center_x, float page_width) {
    return std::fabs(center_x - page_width / 2) < 0.08f * page_width;
}

[[nodiscard]] inline float box_area(const Box& box) {
    return box.width() * box.height();
}

}  // namespace lumora::layout
