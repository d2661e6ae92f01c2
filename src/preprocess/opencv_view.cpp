#include "preprocess/opencv_view.h"

#include <opencv2/core.hpp>

namespace lumora::preprocess {
namespace {

// Pages run side by side on all cores: threads inside one operation would only get in each
// other's way. Set before main, since changing it while OpenCV works is not safe.
[[maybe_unused]] const bool single_threaded = (cv::setNumThreads(1), true);

template <int Channels>
cv::Mat view(const PixelImage<Channels>& image) {
    return {static_cast<int>(image.height()), static_cast<int>(image.width()), CV_8UC(Channels),
            const_cast<std::uint8_t*>(image.data())};
}

}  // namespace

cv::Mat mat_view(const RgbImage& image) {
    return view(image);
}

cv::Mat mat_view(const GrayImage& image) {
    return view(image);
}

}  // namespace lumora::preprocess
