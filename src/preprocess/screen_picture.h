#pragma once

#include "preprocess/page_picture.h"

namespace lumora::preprocess {

// A part of a screen as if it were printed: dark on white, whatever its colours are, with black rules.
[[nodiscard]] PagePicture screen_on_paper(RgbImage screen);

}  // namespace lumora::preprocess
