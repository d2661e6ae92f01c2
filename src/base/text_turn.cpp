#include "base/text_turn.h"

#include <cmath>

namespace lumora {

TextTurn text_turn(const Polygon& line) {
    const float across = line[1].x - line[0].x, down = line[1].y - line[0].y;
    if (!(std::abs(down) > std::abs(across))) return TextTurn::None;
    return down < 0 ? TextTurn::Up : TextTurn::Down;
}

float text_height(const Polygon& line) {
    return level_box(polygon_box(line), text_turn(line)).height();
}

Box level_box(const Box& box, TextTurn turn) {
    switch (turn) {
        case TextTurn::None:
            break;
        case TextTurn::Up:
            return {-box.y1, box.x0, -box.y0, box.x1};
        case TextTurn::Down:
            return {box.y0, -box.x1, box.y1, -box.x0};
    }
    return box;
}

}  // namespace lumora
