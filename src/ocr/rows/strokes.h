#pragma once

#include "base/image.h"
#include "base/result.h"

namespace lumora::ocr {

// Takes seals and pen strokes off both pictures where they lie over print or beside it, also black ones.
//
// Letters and strokes that touch are one piece of ink, too large for a letter, and their row would be lost.
// `letter` is the usual height of letters. Gives a picture that is 255 where ink was taken off, empty if
// nowhere.
[[nodiscard]] Result<GrayImage> lift_strokes(GrayImage& grey, GrayImage& ink, int letter, int paper);

}  // namespace lumora::ocr
