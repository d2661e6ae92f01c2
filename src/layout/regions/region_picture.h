#pragma once

#include <span>
#include <string_view>

#include "base/image.h"
#include "store/records.h"

namespace lumora::layout {

// For looking into a wrong result: when LUMORA_LAYOUT_PICTURES names a folder, keeps the page
// there as "0001-{step}.png" and so on, with a frame around every region. Does nothing
// otherwise.
//
// Titles and headings are red, text green, tables blue, pictures and seals violet, headers
// and footers orange, the rest grey.
void keep_region_picture(const RgbImage& page, std::span<const LayoutRegion> regions, std::string_view step);

}  // namespace lumora::layout
