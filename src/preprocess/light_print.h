#pragma once

#include "base/image.h"

namespace lumora::preprocess {

// Whether a page or a screen shows light letters on a dark or coloured ground, as menus and posters do. Each
// step is made for paper, and should be given the page as one. Dark photographs and dark areas on paper are
// no such ground.
[[nodiscard]] bool is_light_on_dark(const GrayImage& gray);

// The same letters in black on white.
[[nodiscard]] GrayImage print_on_paper(const GrayImage& light_on_dark);

}  // namespace lumora::preprocess
