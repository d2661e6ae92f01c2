#include "preprocess/light_print.h"

#include <opencv2/imgproc.hpp>

#include "base/levels.h"
#include "preprocess/opencv_view.h"

namespace lumora::preprocess {

bool is_light_on_dark(const GrayImage& gray) {
    constexpr int night = 110, lightest_ground = 200, contrast = 30;
    constexpr int reach = 31;        // of what lies around a stroke, on a page at 150 dpi
    constexpr int least_print = 40;  // pixels in 100,000: a short title
    const cv::Mat levels = mat_view(gray);
    const int all = levels.rows * levels.cols;
    const auto lies_below = [&](int level) { return 3 * cv::countNonZero(levels < level) >= 2 * all; };
    if (!lies_below(lightest_ground)) return false;
    cv::Mat ground, lighter, darker;
    cv::medianBlur(levels, ground, reach);
    cv::subtract(levels, ground, lighter);
    cv::subtract(ground, levels, darker);
    const int light = cv::countNonZero(lighter > contrast);
    // Paper may be as grey as orange or green is, its print pale, and its creases light.
    const int dark =
        lies_below(night) ? cv::countNonZero(darker > contrast) : 4 * cv::countNonZero(darker > contrast / 2);
    return light > all / 1000 * least_print / 100 && light > dark;
}

GrayImage print_on_paper(const GrayImage& light_on_dark) {
    GrayImage print = GrayImage::create_unset(light_on_dark.width(), light_on_dark.height()).value();
    const double ground = LevelCounts(light_on_dark.bytes()).at(0.5);
    const double gain = 255 / (255 - ground);
    cv::Mat out = mat_view(print);
    mat_view(light_on_dark).convertTo(out, CV_8U, -gain, 255 * gain);
    return print;
}

}  // namespace lumora::preprocess
