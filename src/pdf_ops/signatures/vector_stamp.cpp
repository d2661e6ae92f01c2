#include "pdf_ops/signatures/vector_stamp.h"

#include <algorithm>
#include <type_traits>

#include "pdf_ops/objects/content.h"

namespace lumora::pdf_ops {

StampStrokes strokes_of(const VectorStampKind& stamp, float smaller_side, const ThinnestPen& thinnest) {
    const auto fixed = [&](StrokeList strokes, float width, RgbColor color) {
        return StampStrokes{std::move(strokes), std::max(width * smaller_side, thinnest.fixed), color};
    };
    return std::visit(
        [&](const auto& kind) -> StampStrokes {
            using Kind = std::decay_t<decltype(kind)>;
            if constexpr (std::is_same_v<Kind, Checkmark>)
                return fixed({{{0.16f, 0.54f}, {0.40f, 0.80f}, {0.85f, 0.22f}}}, 0.14f, kind.color);
            else if constexpr (std::is_same_v<Kind, CrossMark>)
                return fixed({{{0.2f, 0.2f}, {0.8f, 0.8f}}, {{0.8f, 0.2f}, {0.2f, 0.8f}}}, 0.14f, kind.color);
            else if constexpr (std::is_same_v<Kind, DateFrame>)
                return fixed(
                    {{{0.05f, 0.10f}, {0.95f, 0.10f}, {0.95f, 0.90f}, {0.05f, 0.90f}, {0.05f, 0.10f}}}, 0.06f,
                    kind.color);
            else
                return {kind.strokes, std::max(kind.stroke_width_norm * smaller_side, thinnest.freehand),
                        kind.color};
        },
        stamp);
}

void build_vector_stamp_ops(const VectorStampKind& stamp, const Box& box, std::string& content) {
    const StampStrokes drawing = strokes_of(stamp, std::min(box.width(), box.height()), thinnest_in_pdf);
    if (drawing.strokes.empty()) return;
    push_op(content, "q");
    push_op(content, "J", {1});
    push_op(content, "j", {1});
    push_op(content, "w", {drawing.pen});
    push_op(content, "RG", {drawing.color.r / 255.0f, drawing.color.g / 255.0f, drawing.color.b / 255.0f});
    for (const auto& stroke : drawing.strokes) {
        const auto place = [&](const std::array<float, 2>& p) {
            return Point{box.x0 + p[0] * box.width(), box.y0 + (1 - p[1]) * box.height()};
        };
        if (stroke.empty()) continue;
        const Point start = place(stroke[0]);
        push_op(content, "m", {start.x, start.y});
        if (stroke.size() == 1) push_op(content, "l", {start.x + 0.5f, start.y + 0.5f});
        for (std::size_t i = 1; i < stroke.size(); ++i) {
            const Point next = place(stroke[i]);
            push_op(content, "l", {next.x, next.y});
        }
        push_op(content, "S");
    }
    push_op(content, "Q");
}

float date_label_size(float frame_width, float frame_height, float width_per_size) {
    constexpr float usual_part = 0.42f, room = 0.84f;  // of the height; of the width, within the lines
    const float usual = std::min(std::max(usual_part * frame_height, 7.0f), 18.0f);
    return std::min(usual, room * frame_width / std::max(width_per_size, 0.01f));
}

}  // namespace lumora::pdf_ops
