#include "preprocess/masks.h"

#include <algorithm>
#include <iterator>
#include <opencv2/imgproc.hpp>

namespace lumora::preprocess {
namespace {

// The middle of an even side lies between two pixels: OpenCV takes the same one for both steps, and so moves
// all marks by a pixel.
cv::Point other_middle(cv::Size side) {
    return {(side.width - 1) / 2, (side.height - 1) / 2};
}

}  // namespace

cv::Mat color_strength(const cv::Mat& rgb) {
    cv::Mat strength(rgb.size(), CV_8U);
    std::transform(rgb.begin<cv::Vec3b>(), rgb.end<cv::Vec3b>(), strength.begin<uchar>(),
                   [](const cv::Vec3b& p) {
                       const auto [low, high] = std::minmax({p[0], p[1], p[2]});
                       return static_cast<uchar>(high - low);
                   });
    return strength;
}

cv::Mat opened(const cv::Mat& mask, cv::Size least) {
    const cv::Mat tile = cv::Mat::ones(least, CV_8U);
    cv::Mat result;
    cv::erode(mask, result, tile);
    cv::dilate(result, result, tile, other_middle(least));
    return result;
}

cv::Mat closed(const cv::Mat& mask, cv::Size gap) {
    return ~opened(~mask, gap);
}

cv::Mat filled(const cv::Mat& mask) {
    std::vector<std::vector<cv::Point>> outlines;
    cv::findContours(mask, outlines, cv::RETR_EXTERNAL, cv::CHAIN_APPROX_NONE);
    cv::Mat result = cv::Mat::zeros(mask.size(), CV_8U);
    cv::drawContours(result, outlines, -1, 255, cv::FILLED);
    return result;
}

std::vector<cv::Point> hull_of(const cv::Mat& mask) {
    std::vector<cv::Point> ends, hull;
    for (int y = 0; y < mask.rows; ++y) {
        const uchar *row = mask.ptr(y), *end = row + mask.cols;
        const auto is_marked = [](uchar pixel) { return pixel > 0; };
        const uchar* first = std::find_if(row, end, is_marked);
        if (first == end) continue;
        const auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), is_marked);
        ends.emplace_back(static_cast<int>(first - row), y);
        ends.emplace_back(static_cast<int>(last.base() - row) - 1, y);
    }
    if (!ends.empty()) cv::convexHull(ends, hull);
    return hull;
}

cv::Mat widened(const cv::Mat& mask, int side) {
    cv::Mat result;
    cv::dilate(mask, result, cv::Mat::ones(side, side, CV_8U));
    return result;
}

cv::Rect with_margin(const cv::Rect& box, int margin, const cv::Mat& picture) {
    return cv::Rect(box.x - margin, box.y - margin, box.width + 2 * margin, box.height + 2 * margin) &
           cv::Rect({}, picture.size());
}

}  // namespace lumora::preprocess
