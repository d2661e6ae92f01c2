#include "layout/paragraphs/own_rows.h"

#include <algorithm>
#include <span>

#include "layout/lines/first_word.h"

namespace lumora::layout {
namespace {

float pitch(const LineView& above, const LineView& line) {
    return line.box.center().y - above.box.center().y;
}

bool stands_below(const LineView& above, const LineView& line) {
    constexpr float clearly = 1.45f, furthest = 3;  // in heights of a line
    const auto [small, large] = std::minmax({above.height(), line.height()});
    return large < clearly * small && above.box.y1 - line.box.y0 < small / 2 &&
           pitch(above, line) < furthest * small && above.box.x0 < line.box.x1 && line.box.x0 < above.box.x1;
}

// Where the lines end that follow line `first` at even distances.
std::size_t end_of_stack(std::span<const PlacedLine> lines, std::size_t first) {
    constexpr float even = 1.2f;
    std::size_t i = first + 1;
    for (; i < lines.size() && stands_below(*lines[i - 1].view, *lines[i].view); ++i) {
        const float own = pitch(*lines[i - 1].view, *lines[i].view);
        const bool after_gap = i > first + 1 && own > even * pitch(*lines[i - 2].view, *lines[i - 1].view);
        const bool before_text = i + 1 < lines.size() && stands_below(*lines[i].view, *lines[i + 1].view) &&
                                 own > even * pitch(*lines[i].view, *lines[i + 1].view);
        if (after_gap || before_text) break;
    }
    return i;
}

bool next_word_fitted(const LineView& above, const LineView& line, float right) {
    const float slack = line.height() / 2;
    return had_room({above.box.x1 + slack, right}, line.text, letter_width(line));
}

void mark_stack(std::span<PlacedLine> stack) {
    constexpr std::size_t fewest_lines = 3, words_of_prose = 8;
    float right = 0;
    std::size_t words = 0;
    for (const PlacedLine& line : stack) {
        right = std::max(right, line.view->box.x1);
        words += line.view->words;
    }
    std::size_t small = 0, small_with_room = 0, with_room = 0;
    for (std::size_t i = 1; i < stack.size(); ++i) {
        const bool room = next_word_fitted(*stack[i - 1].view, *stack[i].view, right);
        with_room += room;
        small += stack[i].view->begins_lower;
        small_with_room += room && stack[i].view->begins_lower;
        stack[i].own_row = room && !stack[i].view->begins_lower;
    }
    const bool is_list = stack.size() >= fewest_lines && small == 0 &&
                         (with_room > 0 || words < words_of_prose * stack.size());
    const bool is_program = small_with_room > 1 && 3 * small_with_room > small;
    if (is_list || is_program)
        for (PlacedLine& line : stack.subspan(1)) line.own_row = true;
}

}  // namespace

void mark_own_rows(std::vector<PlacedLine>& lines) {
    for (std::size_t i = 0; i < lines.size();) {
        const std::size_t end = end_of_stack(lines, i);
        lines[i].own_row = !lines[i].view->begins_lower;
        mark_stack(std::span(lines).subspan(i, end - i));
        i = end;
    }
}

}  // namespace lumora::layout
