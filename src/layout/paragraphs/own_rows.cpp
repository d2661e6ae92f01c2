#include "layout/paragraphs/own_rows.h"

#include <algorithm>
#include <span>

#include "layout/lines/line_view.h"
#include "wording/list_marker.h"
#include "wording/sentence.h"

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

// How many lines begin with small letters, and how many of these stand below a line with room for their word.
struct SmallBeginnings {
    std::size_t all = 0, with_room = 0;

    SmallBeginnings(std::span<const PlacedLine> lines, float right) {
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const LineView &above = *lines[i - 1].view, &line = *lines[i].view;
            if (!line.begins_lower || wording::begins_anew(line.text) || !stands_below(above, line) ||
                wording::split_list_marker(line.text))
                continue;
            ++all;
            with_room += next_word_fitted(above, line, right);
        }
    }
    // Program text, an index: whoever wrote it broke the lines, not the margin.
    [[nodiscard]] bool are_rows() const { return with_room > 1 && 3 * with_room > all; }
};

void mark_all(std::span<PlacedLine> lines) {
    for (PlacedLine& line : lines) line.own_row = true;
}

// The entries of an index, or of a CV's side column: few lines come near the end of the longest one, and
// hardly any goes on below.
void mark_entries(std::span<PlacedLine> lines) {
    float right = 0;
    for (const PlacedLine& line : lines) right = std::max(right, line.view->box.x1);
    const auto full = std::ranges::count_if(lines, [&](const PlacedLine& line) {
        return right - line.view->box.x1 < 0.7f * line.view->height();
    });
    const SmallBeginnings small(lines, right);
    const std::size_t wrapped = small.all - small.with_room;
    const bool has_short_lines = 4 * full < std::ssize(lines);
    if (has_short_lines && small.with_room > 1 && small.with_room >= wrapped) return mark_all(lines);
    if (has_short_lines && 8 * wrapped <= lines.size())
        for (PlacedLine& line : lines)
            line.own_row |= !line.view->begins_lower || wording::begins_anew(line.view->text);
}

void mark_stack(std::span<PlacedLine> stack) {
    constexpr std::size_t fewest_lines = 3, words_of_prose = 8;
    float right = 0;
    std::size_t words = 0, with_room = 0;
    for (const PlacedLine& line : stack) {
        right = std::max(right, line.view->box.x1);
        words += line.view->words;
    }
    for (std::size_t i = 1; i < stack.size(); ++i) {
        const bool room = next_word_fitted(*stack[i - 1].view, *stack[i].view, right);
        with_room += room;
        stack[i].own_row = room && !stack[i].view->begins_lower;
    }
    const SmallBeginnings small(stack, right);
    const bool is_list = stack.size() >= fewest_lines && small.all == 0 &&
                         (with_room > 0 || words < words_of_prose * stack.size());
    if (is_list || small.are_rows()) mark_all(stack);
}

}  // namespace

void mark_own_rows(std::vector<PlacedLine>& lines, float right, bool in_column) {
    if (SmallBeginnings(lines, right).are_rows()) return mark_all(lines);
    if (in_column) mark_entries(lines);
}

void mark_own_rows_of_excerpt(std::vector<PlacedLine>& lines) {
    for (std::size_t i = 0; i < lines.size();) {
        const std::size_t end = end_of_stack(lines, i);
        lines[i].own_row = !lines[i].view->begins_lower;
        mark_stack(std::span(lines).subspan(i, end - i));
        i = end;
    }
}

}  // namespace lumora::layout
