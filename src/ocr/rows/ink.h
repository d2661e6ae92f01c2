#pragma once

#include <opencv2/core/types.hpp>
#include <vector>

#include "base/image.h"
#include "preprocess/blobs.h"
#include "preprocess/opencv_view.h"

namespace lumora::ocr {

using preprocess::Blob;
using preprocess::find_blobs;
using preprocess::mat_view;

// Whether a leader is a run of dashes or stars, not of dots or a line at the foot of letters.
[[nodiscard]] inline bool parts_texts(const Blob& leader) {
    return leader.dots > 0 && leader.sign != '.' && leader.sign != '_';
}

// Whether a bar is the sign of a raised digit right behind it, as in 10⁻³.
[[nodiscard]] bool is_raised_minus(const Blob& bar, const Blob& digit, int baseline, int height);

// Takes a piece off a picture of ink. Gives its pixels.
std::vector<cv::Point> take_off(GrayImage& ink, const Blob& piece);

// Takes a piece off both pictures: its pixels and their blurred rim, but not the rim of other
// ink.
void erase(GrayImage& grey, GrayImage& ink, const Blob& piece, int paper);

}  // namespace lumora::ocr
