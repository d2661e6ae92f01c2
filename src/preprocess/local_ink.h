#pragma once

namespace cv {
class Mat;
}

namespace lumora::preprocess {

// Sets `ink` to 255 where a grey picture is darker by `contrast` levels than the mean of the window around
// the pixel, and else to 0. Both are of one size, and the window's side is odd.
void mark_local_ink(const cv::Mat& picture, int window, double contrast, cv::Mat& ink);

}  // namespace lumora::preprocess
