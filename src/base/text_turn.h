#pragma once

#include "base/geometry.h"

// Lines of text that are written upwards or downwards, as in the heads of narrow columns.
namespace lumora {

enum class TextTurn { None, Up, Down };

// By the frame of a line.
[[nodiscard]] TextTurn text_turn(const Polygon& line);

[[nodiscard]] inline bool is_turned(const Polygon& line) {
    return text_turn(line) != TextTurn::None;
}

// How high the letters of a line reach: the height of its frame, or the width when it is turned.
[[nodiscard]] float text_height(const Polygon& line);

// Where a box would stand if the text around it were level: of the lines of one turned text the first is on
// top then.
[[nodiscard]] Box level_box(const Box& box, TextTurn turn);

}  // namespace lumora
