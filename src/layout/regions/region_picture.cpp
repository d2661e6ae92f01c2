/*
 * Turns regions into coloured frames, one for each region in the order given, and hands them with
 * the page to keep_step_picture() under the name "regions".
 */
#include "layout/regions/region_picture.h"

#include <array>
#include <vector>

#include "store/step_pictures.h"

namespace lumora::layout {
namespace {

std::array<std::uint8_t, 3> color_of(LayoutRole role) {
    switch (role) {
        case LayoutRole::Title:
        case LayoutRole::Heading:
            return {220, 0, 0};
        case LayoutRole::Paragraph:
            return {0, 150, 0};
        case LayoutRole::Table:
            return {0, 0, 230};
        case LayoutRole::Figure:
        case LayoutRole::Seal:
            return {170, 0, 200};
        case LayoutRole::Header:
        case LayoutRole::Footer:
            return {240, 130, 0};
        // Roles without a case of their own, Unknown among them, end here, so a new role is drawn
        // grey until it gets a case.
        default:
            return {120, 120, 120};
    }
}

}  // namespace

void keep_region_picture(const RgbImage& page, std::span<const LayoutRegion> regions) {
    std::vector<Frame> frames;
    // A frame is an upright box, also where the polygon is slanted.
    for (const LayoutRegion& region : regions)
        frames.push_back({polygon_box(region.polygon), color_of(region.role)});
    keep_step_picture(page, "regions", frames);
}

}  // namespace lumora::layout
