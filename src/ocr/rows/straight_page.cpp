#include "ocr/rows/straight_page.h"

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "preprocess/letters.h"
#include "preprocess/opencv_view.h"
#include "preprocess/page_angle.h"

namespace lumora::ocr {

preprocess::Blob Projection::apply(const preprocess::Blob& b) const {
    const Box frame = polygon_box(
        {apply(b.left, b.top), apply(b.right, b.top), apply(b.right, b.bottom), apply(b.left, b.bottom)});
    return {static_cast<int>(frame.x0), static_cast<int>(frame.y0), static_cast<int>(frame.x1),
            static_cast<int>(frame.y1)};
}

Projection turned_back(int degrees, double width, double height) {
    if (degrees == 90) return {cv::Matx33d(0, 1, 0, -1, 0, height, 0, 0, 1)};
    if (degrees == 180) return {cv::Matx33d(-1, 0, width, 0, -1, height, 0, 0, 1)};
    return {cv::Matx33d(0, -1, width, 1, 0, 0, 0, 0, 1)};
}

float find_slant(const GrayImage& picture) {
    const cv::Mat ink = preprocess::mat_view(picture);
    const double scale = std::min(1.0, 1754.0 / std::max(ink.rows, ink.cols));  // an A4 page at 150 dpi
    auto sketch = GrayImage::create(static_cast<std::uint64_t>(std::ceil(scale * ink.cols)),
                                    static_cast<std::uint64_t>(std::ceil(scale * ink.rows)));
    if (!sketch) return 0;
    cv::Mat small = preprocess::mat_view(*sketch);
    cv::resize(ink, small, small.size(), 0, 0, cv::INTER_AREA);
    cv::threshold(small, small, 127, 255, cv::THRESH_BINARY);
    return preprocess::estimate_skew_angle(preprocess::find_letters(*sketch));
}

Result<StraightPage> straighten(const GrayImage& grey, float slant, int zoom, int paper) {
    const double width = grey.width(), height = grey.height();
    const double angle = slant * CV_PI / 180, lean = std::abs(std::sin(angle));
    const cv::Size size(static_cast<int>(zoom * (width + lean * height)),
                        static_cast<int>(zoom * (height + lean * width)));
    const cv::Matx33d from_middle(1, 0, -width / 2, 0, 1, -height / 2, 0, 0, 1);
    const cv::Matx33d turn(std::cos(angle), std::sin(angle), 0, -std::sin(angle), std::cos(angle), 0, 0, 0,
                           1);
    const cv::Matx33d place(zoom, 0, size.width / 2.0, 0, zoom, size.height / 2.0, 0, 0, 1);
    const cv::Matx33d all = place * turn * from_middle;

    StraightPage page{TRY(GrayImage::create_unset(size.width, size.height)), {}};
    cv::Mat target = preprocess::mat_view(page.grey);
    const int method = zoom > 1 ? cv::INTER_CUBIC : cv::INTER_LINEAR;
    cv::warpAffine(preprocess::mat_view(grey), target, all.get_minor<2, 3>(0, 0), size, method,
                   cv::BORDER_CONSTANT, cv::Scalar(paper));
    page.back = {all.inv()};
    return page;
}

}  // namespace lumora::ocr
