#pragma once

#include <span>
#include <vector>

#include "layout/lines/line_view.h"

namespace lumora::layout {

// What the layout model found of a page's text, put right by its lines: every line lies in one region, and
// none holds what stands side by side or far apart. `lines` are those outside tables.
[[nodiscard]] std::vector<LayoutRegion> make_text_regions(const std::vector<LineView>& lines,
                                                          std::span<const LayoutRegion> found,
                                                          float page_width, float page_height);

// Whether most of a line lies in a region.
[[nodiscard]] bool holds(const Box& region, const Box& line);

}  // namespace lumora::layout
