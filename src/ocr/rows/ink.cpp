#include "ocr/rows/ink.h"

#include <algorithm>
#include <cstdlib>

#include "preprocess/masks.h"
#include "preprocess/opencv_view.h"

namespace lumora::ocr {

bool is_raised_minus(const Blob& bar, const Blob& digit, int baseline, int height) {
    const int gap = digit.left - bar.right;
    const bool small = digit.height() * 10 < 9 * height && digit.bottom < baseline - height / 5;
    return small && 10 * bar.width() > 13 * bar.height() && gap >= 0 && gap < height / 4 &&
           5 * std::abs(bar.top + bar.bottom - digit.top - digit.bottom) < 2 * digit.height();
}

std::vector<cv::Point> take_off(GrayImage& ink, const Blob& piece) {
    cv::Mat pixels = preprocess::mat_view(ink);
    std::vector<cv::Point> taken;
    const auto take = [&](cv::Point p) {
        if (!pixels.at<uchar>(p)) return;
        pixels.at<uchar>(p) = 0;
        taken.push_back(p);
    };
    take({piece.seed, piece.top});
    for (std::size_t i = 0; i < taken.size(); ++i) {
        const cv::Point p = taken[i];
        for (int y = std::max(p.y - 1, 0); y <= std::min(p.y + 1, pixels.rows - 1); ++y)
            for (int x = std::max(p.x - 1, 0); x <= std::min(p.x + 1, pixels.cols - 1); ++x) take({x, y});
    }
    return taken;
}

void erase(GrayImage& grey, GrayImage& ink, const Blob& piece, int paper) {
    const cv::Mat rest = preprocess::mat_view(ink);
    const cv::Rect area = preprocess::with_margin(box_of(piece), 2, rest);
    cv::Mat own = cv::Mat::zeros(area.size(), CV_8U);
    for (const cv::Point& p : take_off(ink, piece)) own.at<uchar>(p - area.tl()) = 255;
    preprocess::mat_view(grey)(area).setTo(paper,
                                           preprocess::widened(own, 5) & ~preprocess::widened(rest(area), 3));
}

}  // namespace lumora::ocr
