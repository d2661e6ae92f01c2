#include "ocr/reading/tick_box.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

TEST(TickBox, IsNoBoldLetterWhoseSerifsNearlyMeet) {
    GrayImage ink = *GrayImage::create(60, 60);
    cv::Mat pixels = preprocess::mat_view(ink);
    pixels.setTo(0);
    for (const int x : {10, 31}) {
        for (const int y : {10, 44}) pixels(cv::Rect(x, y, 18, 3)).setTo(255);
        pixels(cv::Rect(x + 4, 10, 10, 37)).setTo(255);
    }
    pixels(cv::Rect(14, 27, 30, 3)).setTo(255);
    const std::vector<Blob> pieces = find_blobs(ink);
    ASSERT_EQ(pieces.size(), 1u);
    EXPECT_EQ(read_tick_box(ink, pieces.front()), "");
}

TEST(TickBox, MayHaveRoundCorners) {
    GrayImage ink = *GrayImage::create(60, 60);
    cv::Mat pixels = preprocess::mat_view(ink);
    pixels.setTo(0);
    cv::rectangle(pixels, {11, 11, 22, 22}, 255, 2);
    cv::line(pixels, {13, 13}, {31, 31}, 255, 2);
    cv::line(pixels, {31, 13}, {13, 31}, 255, 2);
    for (const int x : {10, 33})
        for (const int y : {10, 31}) pixels(cv::Rect(x, y, 1, 3)).setTo(0);
    const std::vector<Blob> pieces = find_blobs(ink);
    ASSERT_EQ(pieces.size(), 1u);
    EXPECT_EQ(read_tick_box(ink, pieces.front()), "☒");
}

}  // namespace
}  // namespace lumora::ocr
