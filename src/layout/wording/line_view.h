#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "store/records.h"

namespace lumora::layout {

// What the tests of wording ask of a text, found out once.
struct TextFacts {
    std::string_view text;  // trimmed
    std::string upper;      // `text` in upper case
    std::uint32_t characters = 0;
    std::uint32_t words = 0;
    bool has_lower = false;       // some lower-case letter
    bool all_capitals = false;    // at least four letters, none of them lower-case
    bool begins_lower = false;    // the first character is a lower-case letter
    bool begins_capital = false;  // the first character is a capital
};

[[nodiscard]] TextFacts make_text_facts(std::string_view text);

// A line with its facts; it must outlive the view.
struct LineView : TextFacts {
    const Line* line = nullptr;
    Box box;
    bool indented = false;  // the line's own text begins with white space

    [[nodiscard]] float height() const { return box.y1 - box.y0; }
    [[nodiscard]] float center_x() const { return (box.x0 + box.x1) / 2; }
};

[[nodiscard]] LineView make_line_view(const Line& line);

// Lines on their way through the builders: pointers to views that the caller owns.
using LineList = std::vector<const LineView*>;

[[nodiscard]] std::vector<const Line*> lines_of(std::span<const LineView* const> views);

}  // namespace lumora::layout
