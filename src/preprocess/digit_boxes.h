#pragma once

#include <vector>

#include "preprocess/rules/drawn_rules.h"

namespace lumora::preprocess {

// Finds the boxes of digits and takes their rules off a page: they are of no table. Boxes to tick stand
// further apart, and hold no digits.
[[nodiscard]] std::vector<DigitBoxes> lift_digit_boxes(InkMaskImage& mask);

// Paints over what is drawn around the insides.
void erase_frames(const std::vector<DigitBoxes>& boxes, std::uint8_t paper, std::uint8_t* pixels, int width);

}  // namespace lumora::preprocess
