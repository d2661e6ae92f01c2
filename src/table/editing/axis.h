#pragma once

#include "base/geometry.h"

// Lets one piece of code serve both directions: `across` a vertical rule is x, `along` it is y.
namespace lumora::table {

struct Range {
    float start = 0;
    float end = 0;
    [[nodiscard]] float length() const { return end - start; }
};

[[nodiscard]] inline Range across(const Box& box, bool vertical) {
    return vertical ? Range{box.x0, box.x1} : Range{box.y0, box.y1};
}

[[nodiscard]] inline Range along(const Box& box, bool vertical) {
    return across(box, !vertical);
}

[[nodiscard]] inline float across(Point p, bool vertical) {
    return vertical ? p.x : p.y;
}

[[nodiscard]] inline float along(Point p, bool vertical) {
    return across(p, !vertical);
}

[[nodiscard]] inline Box box_of_ranges(Range across, Range along, bool vertical) {
    return vertical ? Box{across.start, along.start, across.end, along.end}
                    : Box{along.start, across.start, along.end, across.end};
}

// Negative when the ranges are apart.
[[nodiscard]] inline float overlap(Range a, Range b) {
    return (a.end < b.end ? a.end : b.end) - (a.start > b.start ? a.start : b.start);
}

}  // namespace lumora::table
