#pragma once

#include <cstdint>
#include <optional>

#include "base/geometry.h"

// A frame that the user draws on the page and then moves and sizes. All in screen units.
namespace lumora::gui {

// Eight handles around the frame, and the frame itself.
struct FrameGrip {
    int x = 0, y = 0;  // -1: the left or upper edge follows the pointer, 1: the right or lower one
    [[nodiscard]] bool moves_all() const { return x == 0 && y == 0; }
    bool operator==(const FrameGrip&) const = default;
};

[[nodiscard]] std::optional<FrameGrip> grip_at(const Box& frame, Point pointer, float reach = 9);

// The frame as the drag of a grip leaves it: within `limits`, and never turned inside out.
[[nodiscard]] Box drag_grip(Box frame, FrameGrip grip, Point distance, const Box& limits);

// Where a bar of actions of that size has room beside the frame: below, above, or over its lower edge.
[[nodiscard]] Point place_beside(const Box& frame, Point size, const Box& view);

}  // namespace lumora::gui
