#include "layout/page/skew.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace lumora::layout {
namespace {

float top_edge_width(const Line& line) {
    return line.polygon[1].x - line.polygon[0].x;
}

float top_edge_center(const Line& line) {
    return (line.polygon[0].y + line.polygon[1].y) / 2;
}

}  // namespace

float top_edge_slope(const Line& line) {
    const float width = top_edge_width(line);
    return width > 1 ? (line.polygon[1].y - line.polygon[0].y) / width : 0;
}

PageSkew::PageSkew(std::span<const LineView* const> lines, float page_width) : page_width_(page_width) {
    for (const LineView* view : lines)
        if (top_edge_width(*view->line) >= 0.3f * page_width)
            samples_.push_back({top_edge_center(*view->line), top_edge_slope(*view->line)});
    const auto tilted = std::ranges::count_if(
        samples_, [](const Sample& sample) { return std::fabs(sample.slope) >= 0.04f; });
    if (tilted < 2) samples_.clear();
    std::ranges::stable_sort(samples_, TotalOrder{}, &Sample::y);
}

float PageSkew::slope_at(float y) const {
    const auto below = std::ranges::lower_bound(samples_, y, {}, &Sample::y);
    if (below == samples_.begin()) return below->slope;
    const auto above = below - 1;
    const bool nearer_below = below != samples_.end() && std::fabs(below->y - y) < std::fabs(above->y - y);
    return nearer_below ? below->slope : above->slope;
}

float PageSkew::center_y_at(const LineView& line, float x) const {
    if (samples_.empty()) return line.box.center().y;
    const Polygon& polygon = line.line->polygon;
    // A short line's own slope is too uncertain.
    const float own_share =
        clamp_to((top_edge_width(*line.line) / page_width_ - 0.025f) / 0.055f, 0.0f, 1.0f);
    const float page_slope = slope_at(top_edge_center(*line.line));
    const float slope = page_slope + (top_edge_slope(*line.line) - page_slope) * own_share;
    return (polygon[0].y + polygon[3].y) / 2 + (x - polygon[0].x) * slope;
}

}  // namespace lumora::layout
