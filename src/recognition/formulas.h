#pragma once

#include <span>
#include <vector>

#include "base/image.h"
#include "store/records.h"

namespace lumora::recognition {

// Finds formulas with fractions, each on lines of its own: as text their figures would stand in any order.
// In pixels of the page.
[[nodiscard]] std::vector<Box> find_formulas(const GrayImage& page, std::span<const Line> lines);

}  // namespace lumora::recognition
