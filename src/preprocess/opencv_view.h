#pragma once

#include "base/image.h"

namespace cv {
class Mat;
}

namespace lumora::preprocess {

// The image's own bytes as a matrix of OpenCV: nothing is copied, so the image must live
// longer. The channels are red, green, blue, not OpenCV's order. Don't write through the
// view of a const image.
[[nodiscard]] cv::Mat mat_view(const RgbImage& image);
[[nodiscard]] cv::Mat mat_view(const GrayImage& image);

// How much lighter a grey picture's light pixels are than its dark ones, on average, when it is parted
// into both where they differ most. `scratch` is overwritten.
[[nodiscard]] double contrast_of(const cv::Mat& gray, cv::Mat& scratch);

}  // namespace lumora::preprocess
