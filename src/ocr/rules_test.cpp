#include "ocr/rules.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

// What stays of a rough rule reads as a minus before the figure beside it.
TEST(EraseRules, TakesTheStepsOfARoughRuleButNoStrokeThatCrossesIt) {
    GrayImage grey = *GrayImage::create(400, 100), ink = *GrayImage::create(400, 100);
    cv::Mat pixels = preprocess::mat_view(ink);
    pixels.setTo(0);
    pixels(cv::Rect(20, 50, 360, 3)).setTo(255);
    pixels(cv::Rect(100, 48, 20, 7)).setTo(255);  // steps above and below
    pixels(cv::Rect(200, 40, 3, 20)).setTo(255);  // the stroke of a letter
    preprocess::mat_view(grey).setTo(255);
    preprocess::mat_view(grey).setTo(0, pixels);

    EXPECT_EQ(erase_rules(grey, ink, 16, 255).level.size(), 1u);

    EXPECT_EQ(cv::countNonZero(pixels(cv::Rect(90, 50, 40, 3))), 0);
    EXPECT_EQ(cv::countNonZero(pixels(cv::Rect(200, 40, 3, 20))), 3 * 20);
}

}  // namespace
}  // namespace lumora::ocr
