#pragma once

#include <vector>

#include "store/records.h"

namespace lumora::layout {

// An issuing body and the national motto beside it may have been read as one line. Makes two of it, far
// enough apart to be taken for columns.
void part_letterheads(std::vector<Line>& lines, float page_width, float page_height);

}  // namespace lumora::layout
