#include "ocr/rows/leaders.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

// Two letters with two small pieces of ink between them.
std::size_t count_leaders(cv::Size piece, int pitch, int top) {
    GrayImage ink = *GrayImage::create(300, 100);
    cv::Mat pixels = preprocess::mat_view(ink);
    pixels.setTo(0);
    pixels(cv::Rect(60, 23, 20, 27)).setTo(255);
    pixels(cv::Rect(130, 23, 20, 27)).setTo(255);
    for (const int x : {95, 95 + pitch}) pixels(cv::Rect({x, top}, piece)).setTo(255);
    std::vector<Blob> blobs = find_blobs(ink);
    return take_short_leaders(blobs, 27).leaders.size();
}

TEST(ShortLeaders, AreStopsAndNoQuotationMarks) {
    EXPECT_EQ(count_leaders({6, 6}, 14, 44), 1u);
    EXPECT_EQ(count_leaders({8, 14}, 11, 12), 0u);
    EXPECT_EQ(count_leaders({11, 14}, 14, 12), 0u) << "bold";
}

// Cells with "ai" below each other, parted by dotted rules: its stems and dots are no dashed rule.
TEST(Chains, AreNoStemsOfLetters) {
    GrayImage ink = *GrayImage::create(100, 400);
    cv::Mat pixels = preprocess::mat_view(ink);
    pixels.setTo(0);
    for (int y = 20; y < 380; y += 62) {
        pixels(cv::Rect(25, y + 9, 20, 22)).setTo(255);
        pixels(cv::Rect(50, y, 4, 4)).setTo(255);
        pixels(cv::Rect(50, y + 9, 4, 22)).setTo(255);
        pixels(cv::Rect(50, y + 46, 4, 4)).setTo(255);  // of the dotted rule
    }
    std::vector<Blob> blobs = find_blobs(ink);
    EXPECT_TRUE(take_chains(blobs, {}, 27).erased.empty());
}

}  // namespace
}  // namespace lumora::ocr
