#pragma once

#include <optional>
#include <span>
#include <vector>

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

// How the text of a page runs, in degrees down to the right.
struct Slant {
    double skew = 0;  // halfway down the page
    double fan = 0;   // by how much it grows from top to bottom: a photograph taken at an angle
};

inline constexpr std::size_t letters_that_tell_slant = 180;

// The slant of a page whose text fans out; none for others, or with too few letters to tell.
[[nodiscard]] std::optional<Slant> find_fan(std::vector<PixelRect> letters, int page_height);

}  // namespace lumora::preprocess
