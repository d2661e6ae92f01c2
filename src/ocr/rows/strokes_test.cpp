#include "ocr/rows/strokes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::ocr {
namespace {

constexpr int letter = 16;

struct Drawn {
    GrayImage grey = *GrayImage::create(700, 400), ink = *GrayImage::create(700, 400);

    Drawn() {
        std::ranges::fill(grey.bytes(), std::uint8_t(255));
        std::ranges::fill(ink.bytes(), std::uint8_t(0));
    }
    void ring(int cx, int cy, double radius) {
        for (int y = 0; y < 400; ++y)
            for (int x = 0; x < 700; ++x)
                if (std::abs(std::hypot(x - cx, y - cy) - radius) < 1.6)
                    grey.row(y)[x] = 0, ink.row(y)[x] = 255;
    }
};

TEST(LiftStrokes, LeavesLargeTitlesAlone) {
    Drawn page;
    page.ring(150, 200, 50);  // "OO" over lines of text
    page.ring(270, 200, 50);
    const GrayImage before = page.ink.clone();
    ASSERT_TRUE(lift_strokes(page.grey, page.ink, letter, 255));
    EXPECT_TRUE(std::ranges::equal(page.ink.bytes(), before.bytes()));
}

TEST(LiftStrokes, LeavesFramesAlone) {
    Drawn page;
    cv::Mat ink = preprocess::mat_view(page.ink), grey = preprocess::mat_view(page.grey);
    const std::vector<cv::Point> slanting = {{100, 60}, {420, 78}, {412, 228}, {92, 210}};  // of a stamp
    cv::polylines(ink, slanting, true, 255, 4);
    cv::rectangle(ink, {500, 300, 80, 38}, 255, 3);  // around a short word
    grey.setTo(0, ink);
    const GrayImage before = page.ink.clone();
    ASSERT_TRUE(lift_strokes(page.grey, page.ink, letter, 255));
    EXPECT_TRUE(std::ranges::equal(page.ink.bytes(), before.bytes()));
}

TEST(LiftStrokes, LeavesTheGridOfSmallCellsAlone) {
    Drawn page;
    cv::Mat ink = preprocess::mat_view(page.ink), grey = preprocess::mat_view(page.grey);
    for (const int y : {40, 80, 120, 160}) cv::line(ink, {100, y}, {180, y}, 255, 2);
    for (const int x : {100, 180}) cv::line(ink, {x, 40}, {x, 160}, 255, 2);
    for (const int y : {52, 92, 132}) cv::rectangle(ink, {160, y, 3, 16}, 255, cv::FILLED);  // figures
    grey.setTo(0, ink);
    const GrayImage before = page.ink.clone();
    ASSERT_TRUE(lift_strokes(page.grey, page.ink, letter, 255));
    EXPECT_TRUE(std::ranges::equal(page.ink.bytes(), before.bytes()));
}

TEST(LiftStrokes, TakesASealWholeThatBeginsCloseBelowAnother) {
    Drawn page;
    page.ring(200, 100, 80);
    page.ring(200, 290, 85);
    ASSERT_TRUE(lift_strokes(page.grey, page.ink, letter, 255));
    EXPECT_EQ(cv::countNonZero(preprocess::mat_view(page.ink)), 0);
}

TEST(LiftStrokes, TakesASealOffTheTableThatItTouches) {
    Drawn page;
    cv::Mat ink = preprocess::mat_view(page.ink), grey = preprocess::mat_view(page.grey);
    for (const int y : {20, 60, 100, 140}) cv::line(ink, {0, y}, {699, y}, 255, 3);
    for (const int x : {1, 300, 698}) cv::line(ink, {x, 20}, {x, 140}, 255, 3);
    const cv::Mat table = ink.clone();
    grey.setTo(0, ink);
    page.ring(450, 210, 90);
    ASSERT_TRUE(lift_strokes(page.grey, page.ink, letter, 255));
    const cv::Mat below = ink.rowRange(145, 400);
    EXPECT_EQ(cv::countNonZero(below), 0);
    EXPECT_LT(cv::countNonZero(table & ~ink), cv::countNonZero(table) / 5);
}

}  // namespace
}  // namespace lumora::ocr
