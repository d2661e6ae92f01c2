#include "pdf_ops/markup/markup_drag.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace lumora::pdf_ops {
namespace {

MarkupLine straighten(MarkupLine line) {
    constexpr float twelve_degrees = 0.20943952f;
    const float angle = std::atan2(std::abs(line.end.y - line.start.y), std::abs(line.end.x - line.start.x));
    if (angle <= twelve_degrees)
        line.end.y = line.start.y;
    else if (std::numbers::pi_v<float> / 2 - angle <= twelve_degrees)
        line.end.x = line.start.x;
    return line;
}

// A highlighter is as broad as a line of text, unless the drag itself is higher.
Box highlight_along(const MarkupLine& line, const Box& picture) {
    const auto [left, right] = std::minmax(line.start.x, line.end.x);
    auto [top, bottom] = std::minmax({line.start.y, line.end.y});
    if (bottom - top < 12) {
        const float center = (top + bottom) / 2;
        top = std::max(center - 7, picture.y0);
        bottom = std::min(center + 7, picture.y0 + std::max(picture.height(), 1.0f));
    }
    return {left, top, std::max(right, left + 4), std::max(bottom, top + 2)};
}

}  // namespace

MarkupDrag straighten_markup_drag(const PageWords& words, Point start, Point end, const Box& picture,
                                  bool free) {
    const float dx = end.x - start.x, dy = end.y - start.y;
    if (!(std::sqrt(dx * dx + dy * dy) >= 3)) return {};
    if (free) return MarkupLine{start, end};
    const float width = std::max(picture.width(), 1.0f), height = std::max(picture.height(), 1.0f);
    const auto on_picture = [&](Point p) {
        return Point{std::clamp((p.x - picture.x0) / width, 0.0f, 1.0f),
                     std::clamp((p.y - picture.y0) / height, 0.0f, 1.0f)};
    };
    std::vector<Box> boxes;
    for (const NormRect& r : snap_markup_to_text_lines(words, on_picture(start), on_picture(end)))
        boxes.push_back({r.x0 * width + picture.x0, r.y0 * height + picture.y0, r.x1 * width + picture.x0,
                         r.y1 * height + picture.y0});
    if (!boxes.empty()) return boxes;
    return straighten({start, end});
}

CaptureAnnotation build_markup_annotation(const MarkupDrag& drag, TextMarkKind kind, RgbColor color,
                                          float stroke_width, const Box& picture) {
    if (const auto* boxes = std::get_if<std::vector<Box>>(&drag))
        return TextMarkAnnotation{*boxes, kind, color};
    const auto* line = std::get_if<MarkupLine>(&drag);
    if (!line) return TextMarkAnnotation{{}, kind, color};
    if (kind == TextMarkKind::Highlight)
        return TextMarkAnnotation{{highlight_along(*line, picture)}, kind, color};
    return PenAnnotation{{line->start, line->end}, std::max(stroke_width, 2.0f), color};
}

}  // namespace lumora::pdf_ops
