#pragma once

#include "base/image.h"

namespace lumora::preprocess {

// Takes the lines that part cells off a picture of a screen, however pale they are, and the frames of fields
// and buttons: a screen draws them in one colour, exact to the pixel. Gives the lines in black on white.
[[nodiscard]] GrayImage lift_screen_rules(RgbImage& screen);

}  // namespace lumora::preprocess
