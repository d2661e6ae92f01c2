#pragma once

#include <span>

#include "base/image.h"
#include "store/records.h"

namespace lumora::layout {

// Keeps the page with a frame around every region, see store/step_pictures.h. Titles and headings are
// red, text green, tables blue, pictures and seals violet, headers and footers orange, the rest grey.
void keep_region_picture(const RgbImage& page, std::span<const LayoutRegion> regions);

}  // namespace lumora::layout
