#pragma once

#include "base/image.h"

namespace lumora::ocr {

// Takes long thin strokes away from letters that they touch: the rings of a black seal, a signature.
//
// Letters and strokes that touch are one piece of ink, too large for a letter, and their row would be lost.
// Where letters are left of such a piece without its strokes, `ink` loses the strokes; `grey` keeps them,
// for the reader knows letters under strokes better than letters with holes. The seal's own letters go from
// both. `letter` is the height of small letters.
void lift_strokes(GrayImage& grey, GrayImage& ink, int letter, int paper);

}  // namespace lumora::ocr
