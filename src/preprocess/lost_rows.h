#pragma once

#include "base/image.h"
#include "preprocess/streaks.h"

namespace lumora::preprocess {

// Rows of pixels that a fax lost on its way: white, though strokes of letters go on below them. They would
// cut a line of text in two; mend_streaks joins it.
[[nodiscard]] Streaks find_lost_rows(const GrayImage& picture);

}  // namespace lumora::preprocess
