#include "pdf_ops/output/text_marks.h"

#include <algorithm>

#include "base/numbers.h"
#include "pdf_ops/objects/content.h"

namespace lumora::pdf_ops {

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
            const float text_height = std::max(2.0f, bottom - top);
            const float depth = mark.kind == TextMarkKind::StrikeThrough ? top + 0.53f * text_height
                                                                         : bottom + 0.08f * text_height;
            const float y = clamp_to(height - depth, 0.5f, height);
            push_op(content, "w", {clamp_to(0.11f * text_height, 1.1f, 3.2f)});
            push_op(content, "m", {left, y});
            push_op(content, "l", {right, y});
            push_op(content, "S");
        }
        push_op(content, "Q");
    }
}

}  // namespace lumora::pdf_ops
