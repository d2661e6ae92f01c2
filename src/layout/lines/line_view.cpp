#include "layout/lines/line_view.h"

#include <cmath>

#include "base/text.h"

namespace lumora::layout {

LineView make_line_view(const Line& line) {
    return {make_text_facts(line.text), &line, polygon_box(line.polygon)};
}

bool share_an_axis(const LineList& lines, float line_height) {
    if (lines.empty()) return false;
    const Box text = box_of(lines);
    const auto on_axis = [&](const LineView* line) {
        return std::fabs(line->center_x() - text.center().x) < 0.3f * line_height;
    };
    const auto indented = [&](const LineView* line) { return line->box.x0 - text.x0 > 0.5f * line_height; };
    return std::ranges::all_of(lines, on_axis) && std::ranges::any_of(lines, indented);
}

std::vector<const Line*> lines_of(std::span<const LineView* const> views) {
    std::vector<const Line*> lines;
    lines.reserve(views.size());
    for (const LineView* view : views) lines.push_back(view->line);
    return lines;
}

float letter_width(const LineView& line) {
    return line.box.width() / static_cast<float>(std::max(line.characters, 1u));
}

bool had_room(const LineEnd& line, std::string_view next, float letter_width) {
    const auto words = split_words(next);
    const std::size_t letters = words.empty() ? 0 : count_characters(words.front());
    return line.text + letter_width * static_cast<float>(letters + 1) < line.room;
}

}  // namespace lumora::layout
