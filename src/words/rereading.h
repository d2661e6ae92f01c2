#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/geometry.h"
#include "base/image.h"
#include "store/records.h"

// Reading a line once more: where its ink lies, and whether the new reading is better.
namespace lumora {

// The box tightened to the ink in and around it. Neighbouring lines that reach in and drawn
// rules don't count. The given box comes back when there is no ink, or the box or the image
// is empty.
[[nodiscard]] Box compute_ink_bounds(const RgbImage& image, const Box& box);

// Maps each point from the polygon's own box onto the target box, cut to the image. A side
// without length maps to the target's lower edge.
void fit_quad_to_box(Polygon& polygon, const Box& target, std::uint32_t image_width,
                     std::uint32_t image_height);

// The reason for keeping the previous reading, or none when the new one is taken.
[[nodiscard]] std::optional<std::string> decide_reread_acceptance(const Line& previous, const Line& line);

}  // namespace lumora
