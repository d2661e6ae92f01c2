#include "preprocess/white_grid.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

// As a timesheet: one letter a day, on rows in two tints. Between letters grain looks lighter.
TEST(WhiteGrid, IsFoundWhereWhiteRulesPartTintedCells) {
    constexpr int left = 200, top = 300, columns = 12, rows = 10, width = 100, height = 40;
    for (const auto& [gap, grain] : {std::pair(3, 0), {0, 0}, {0, 12}}) {
        GrayImage page = GrayImage::create(1654, 2339, 225).value();
        cv::Mat pixels = mat_view(page);
        for (int r = 0; r < rows; ++r)
            for (int c = 0; c < columns; ++c) {
                const cv::Rect cell(left + c * width, top + r * height, width - gap, height - 3);
                cv::rectangle(pixels, cell, cv::Scalar(r % 2 ? 190 : 205), cv::FILLED);
                cv::rectangle(pixels, {cell.x + 20, cell.y + 8, 60, 14}, cv::Scalar(40), cv::FILLED);
            }
        cv::Mat noise(pixels.size(), CV_16S);
        cv::RNG(7).fill(noise, cv::RNG::NORMAL, 0, grain);
        cv::add(pixels, noise, pixels, {}, CV_8U);
        DrawnRules rules;
        find_white_grids(page, rules);
        EXPECT_EQ(rules.vertical.size(), gap ? columns + 1u : 0u);
        EXPECT_EQ(rules.horizontal.size(), gap ? rows + 1u : 0u);
    }
}

}  // namespace
}  // namespace lumora::preprocess
