#pragma once

#include <span>

#include "base/geometry.h"
#include "base/image.h"
#include "store/records.h"

// How a page lies. Every estimate answers 0 when the evidence is weak.
namespace lumora::preprocess {

// The clockwise turn in degrees (0, 90, 180, 270) that makes the page upright.
[[nodiscard]] int detect_page_rotation(const RgbImage& image);

// The same from recognised lines: a vote over the directions that their text runs in.
[[nodiscard]] int infer_rotation_from_line_directions(std::span<const Line> lines);

// Degrees from -10 to 10; positive: the text runs down to the right. Turning the image by the
// negated angle straightens it.
[[nodiscard]] float estimate_skew_angle(const RgbImage& image);
[[nodiscard]] float estimate_skew_angle(std::span<const PixelRect> letters);

inline constexpr std::size_t letters_that_tell_slant = 180;

}  // namespace lumora::preprocess
