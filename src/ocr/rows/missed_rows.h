#pragma once

#include <span>

#include "base/geometry.h"
#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// The rows of letter-like ink that stand in none of the known places: whatever a step of the reading took for
// dirt, a frame or a drawing. They stand alone on the page, parted from all else.
[[nodiscard]] Page find_missed_rows(const preprocess::PagePicture& picture, std::span<const Polygon> known);

}  // namespace lumora::ocr
