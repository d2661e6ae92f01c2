#include "layout/lines/line_view.h"

namespace lumora::layout {

LineView make_line_view(const Line& line) {
    return {make_text_facts(line.text), &line, polygon_box(line.polygon)};
}

std::vector<const Line*> lines_of(std::span<const LineView* const> views) {
    std::vector<const Line*> lines;
    lines.reserve(views.size());
    for (const LineView* view : views) lines.push_back(view->line);
    return lines;
}

}  // namespace lumora::layout
