#include "pdf_ops/output/text_marks.h"

#include <algorithm>

#include "base/numbers.h"
#include "pdf_ops/objects/content.h"

namespace lumora::pdf_ops {

MarkLine line_of_mark(const TextMark& mark, const Box& area) {
    const bool lies = mark.rotation % 2 == 1;
    const float text_height = std::max(2.0f, lies ? area.width() : area.height());
    const float width = clamp_to(0.11f * text_height, 1.1f, 3.2f);
    // From the upper edge of the letters, or from the lower one.
    const bool strikes = mark.kind == TextMarkKind::StrikeThrough;
    const float depth = (strikes ? 0.53f : 0.08f) * text_height;
    switch (mark.rotation & 3) {
        case 1: {  // the letters' upper edge is on the right
            const float x = (strikes ? area.x1 : area.x0) - depth;
            return {{x, area.y0}, {x, area.y1}, width};
        }
        case 2: {
            const float y = (strikes ? area.y1 : area.y0) - depth;
            return {{area.x1, y}, {area.x0, y}, width};
        }
        case 3: {
            const float x = (strikes ? area.x0 : area.x1) + depth;
            return {{x, area.y1}, {x, area.y0}, width};
        }
        default: {
            const float y = (strikes ? area.y0 : area.y1) + depth;
            return {{area.x0, y}, {area.x1, y}, width};
        }
    }
}

void build_markup_content_ops(std::string& content, const std::vector<TextMark>& marks, float width,
                              float height, const std::string& multiply) {
    for (const TextMark& mark : marks) {
        if (mark.rects.empty()) continue;
        const bool highlight = mark.kind == TextMarkKind::Highlight;
        push_op(content, "q");
        if (highlight) content += multiply + " gs\n";
        push_op(content, highlight ? "rg" : "RG",
                {mark.color.r / 255.0f, mark.color.g / 255.0f, mark.color.b / 255.0f});
        for (const NormRect& rect : mark.rects) {
            const auto share = [](float value) { return clamp_to(value, 0.0f, 1.0f); };
            const float left = share(rect.x0) * width, right = share(rect.x1) * width;
            const float top = share(rect.y0) * height, bottom = share(rect.y1) * height;
            if (highlight) {
                push_op(content, "re",
                        {left, height - bottom, std::max(1.0f, right - left), std::max(1.0f, bottom - top)});
                push_op(content, "f");
                continue;
            }
            const MarkLine line = line_of_mark(mark, {left, top, right, bottom});
            const auto inside = [](Point p, float w, float h) {
                return Point{clamp_to(p.x, 0.0f, w - 0.5f), clamp_to(h - p.y, 0.5f, h)};
            };
            const Point from = inside(line.from, width, height), to = inside(line.to, width, height);
            push_op(content, "w", {line.width});
            push_op(content, "m", {from.x, from.y});
            push_op(content, "l", {to.x, to.y});
            push_op(content, "S");
        }
        push_op(content, "Q");
    }
}

}  // namespace lumora::pdf_ops
