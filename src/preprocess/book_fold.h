#pragma once

#include <optional>
#include <span>

#include "base/geometry.h"
#include "preprocess/page_sketch.h"

namespace lumora::preprocess {

// The part of an upright picture that shows the page that was meant, when the edge of the picture cuts
// through the next page of the book. Only where a fold is seen between them: a column of a newspaper that the
// edge cuts looks the same without. `edges` are the corners of the photograph in the upright picture,
// clockwise.
[[nodiscard]] std::optional<PixelRect> find_page_beside_fold(const PageSketch& upright,
                                                             std::span<const PixelRect> letters,
                                                             const Polygon& edges);

}  // namespace lumora::preprocess
