#pragma once

#include <optional>
#include <span>

namespace lumora::document {

// What a printed line tells of the width that its text was set to: at least that of the line,
// and less than the line with the first word of the next one. Any unit.
struct LineRoom {
    float least = 0;
    float most = 0;
};

// The width at which as many lines as possible break where they did on paper; of several, one
// near `expected`. None when no line allows a width in its neighbourhood.
[[nodiscard]] std::optional<float> find_common_width(std::span<const LineRoom> lines, float expected);

}  // namespace lumora::document
