#include "preprocess/opencv_view.h"

#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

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

double contrast_of(const cv::Mat& gray, cv::Mat& scratch) {
    cv::threshold(gray, scratch, 0, 0, cv::THRESH_TOZERO | cv::THRESH_OTSU);  // leaves the light ones
    const int light = cv::countNonZero(scratch), dark = static_cast<int>(gray.total()) - light;
    const double light_sum = cv::sum(scratch)[0], dark_sum = cv::sum(gray)[0] - light_sum;
    return (light > 0 ? light_sum * (1.0 / light) : 0) - (dark > 0 ? dark_sum * (1.0 / dark) : 0);
}

}  // namespace lumora::preprocess
