#pragma once

#include <span>
#include <vector>

#include "base/image.h"
#include "store/records.h"

namespace lumora::line_style {

// Removes recognised lines that have no ink behind them, and what was read out of seals. Only
// lines of status Auto go; the order stays.
//
// `oriented_raw` is the raw image in the geometry of `processed`, or null: text that the
// removal of a seal wiped out still shows there and keeps its line.
void retain_lines_with_ink(std::vector<Line>& lines, const RgbImage& processed, const RgbImage* oriented_raw,
                           std::span<const LayoutRegion> regions, float page_width, float page_height);

}  // namespace lumora::line_style
