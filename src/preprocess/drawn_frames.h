#pragma once

#include <vector>

#include "base/geometry.h"
#include "base/image.h"

namespace lumora::preprocess {

// A rectangle of drawn lines, as large as a rubber stamp leaves it on paper.
struct DrawnFrame {
    Polygon corners{};  // of its lines' middles
    float angle = 0;    // degrees by which it is turned against the page; positive: down to the right
};

// Frames that stand alone: no cells of a table. Of those within each other the outermost.
[[nodiscard]] std::vector<DrawnFrame> find_drawn_frames(const GrayImage& page);

}  // namespace lumora::preprocess
