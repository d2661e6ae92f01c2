#pragma once

#include <span>
#include <vector>

#include "layout/lines/line_view.h"

// Heights along the slope of a page that was scanned at an angle.
namespace lumora::layout {

// Downwards to the right, per pixel; 0 for an edge without length.
[[nodiscard]] float top_edge_slope(const Line& line);

class PageSkew {
  public:
    // Empty (every line counts as level) unless two wide lines are clearly tilted.
    PageSkew(std::span<const LineView* const> lines, float page_width);

    // The middle of the line's height, carried along the slope to `x`.
    [[nodiscard]] float center_y_at(const LineView& line, float x) const;

  private:
    struct Sample {
        float y;
        float slope;
    };
    [[nodiscard]] float slope_at(float y) const;

    std::vector<Sample> samples_;  // by y
    float page_width_;
};

}  // namespace lumora::layout
