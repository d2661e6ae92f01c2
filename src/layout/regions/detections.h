#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "store/records.h"

namespace lumora::layout {

// One row that the layout model returns: class, score, then the box in pixels of the page.
struct Detection {
    float class_index = 0;
    float score = 0;
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

// Turns the rows of one page into its regions, highest score first: weak, tiny and doubled
// ones are left out, and so are paragraphs within a table. Ids are unique, not consecutive.
[[nodiscard]] std::vector<LayoutRegion> regions_from_detections(std::span<const Detection> rows,
                                                                std::uint32_t page_width,
                                                                std::uint32_t page_height);

}  // namespace lumora::layout
