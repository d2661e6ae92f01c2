#pragma once

#include "base/image.h"
#include "preprocess/blobs.h"

namespace lumora::ocr {

using preprocess::Blob;
using preprocess::find_blobs;

// Whether a bar is the sign of a raised digit right behind it, as in 10⁻³.
[[nodiscard]] bool is_raised_minus(const Blob& bar, const Blob& digit, int baseline, int height);

// Takes a piece off both pictures: its pixels and their blurred rim, but not the rim of other
// ink.
void erase(GrayImage& grey, GrayImage& ink, const Blob& blob, int paper);

}  // namespace lumora::ocr
