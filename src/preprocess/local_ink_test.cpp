#include "preprocess/local_ink.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

namespace lumora::preprocess {
namespace {

TEST(LocalInk, IsDarkerThanTheMeanAroundIt) {
    for (const cv::Size size : {cv::Size(300, 200), cv::Size(7, 90), cv::Size(90, 1)})
        for (const int window : {25, 71})
            for (const double contrast : {3.2, 24.0}) {
                cv::Mat picture(size, CV_8U), ink(size, CV_8U), expected;
                cv::randn(picture, 190, 30);
                mark_local_ink(picture, window, contrast, ink);
                cv::adaptiveThreshold(picture, expected, 255, cv::ADAPTIVE_THRESH_MEAN_C,
                                      cv::THRESH_BINARY_INV, window, contrast);
                EXPECT_EQ(cv::countNonZero(ink != expected), 0) << size << ' ' << window << ' ' << contrast;
            }
}

}  // namespace
}  // namespace lumora::preprocess
