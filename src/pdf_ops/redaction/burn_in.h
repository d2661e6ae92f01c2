#pragma once

#include <span>

#include "base/geometry.h"
#include "base/image.h"
#include "store/overlays.h"

namespace lumora::pdf_ops {

// Paints over what the areas cover, in the order of the list.
//
// The areas are fractions of the page as shown: crop and turn the picture first. An area is
// never smaller than 0.004 of the page on a side nor than one pixel. Paper colour is taken from
// the light pixels around the area, so later areas see earlier ones.
void burn_redactions_into_image(RgbImage& image, std::span<const RedactionArea> areas);

// What is painted for an area of a page, within 0 to 1.
[[nodiscard]] NormRect painted_rect(const NormRect& area);

// The same for an area that stands askew. `place`, in pixels, is convex.
void burn_polygon_into_image(RgbImage& image, const Polygon& place, RedactionStyle kind);

}  // namespace lumora::pdf_ops
