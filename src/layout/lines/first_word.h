#pragma once

#include <string_view>

#include "layout/lines/line_view.h"

namespace lumora::layout {

// On average, with blanks.
[[nodiscard]] float letter_width(const LineView& line);

// Where a line ends, and where it could have ended.
struct LineEnd {
    float text = 0;
    float room = 0;
};

// Whether the first word of `next` would have fitted at the end of the line before: whoever set the
// text began anew there.
[[nodiscard]] bool had_room(const LineEnd& line, std::string_view next, float letter_width);

}  // namespace lumora::layout
