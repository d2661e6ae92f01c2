#pragma once

#include <span>
#include <vector>

#include "preprocess/page_picture.h"
#include "store/records.h"

namespace lumora::line_style {

// Removes recognised lines that have no ink behind them, and what was read out of seals. Only
// lines of status Auto go; the order stays. Text that the removal of a seal wiped out still shows in the
// uncleaned picture and keeps its line.
void retain_lines_with_ink(std::vector<Line>& lines, const preprocess::PagePicture& page,
                           std::span<const LayoutRegion> regions);

}  // namespace lumora::line_style
