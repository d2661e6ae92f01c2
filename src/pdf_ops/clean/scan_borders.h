#pragma once

#include <optional>

#include "base/image.h"
#include "store/page_slots.h"

namespace lumora::pdf_ops {

// The part of a scanned page inside the dark bands that the lid of a scanner or copier leaves
// along its edges; none when there are no clear ones. What is dark over more than 0.22 of the page is a
// picture and stays, and so does a coloured frame.
[[nodiscard]] std::optional<SourceRect> detect_scan_border_margins(const RgbImage& page);

}  // namespace lumora::pdf_ops
