#include "preprocess/screen_rules.h"

#include <gtest/gtest.h>

#include <functional>
#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::preprocess {
namespace {

cv::Scalar gray(int level) {
    return cv::Scalar::all(level);
}

void draw_grid(cv::Mat& screen, int level) {
    for (const int y : {20, 44, 68, 92}) cv::line(screen, {20, y}, {280, y}, gray(level));
    for (const int x : {20, 110, 200, 280}) cv::line(screen, {x, 20}, {x, 92}, gray(level));
}

void draw_dots(cv::Mat& screen, int from) {
    for (int x = from; x < 280; x += 3) screen.at<cv::Vec3b>(60, x) = {90, 90, 90};
}

TEST(ScreenRules, AreWhatPartsCells) {
    enum Result { Rule, Gone, Kept };
    struct Case {
        const char* name;
        Result result;
        std::function<void(cv::Mat&)> draw;
        cv::Point place;  // on the line
    };
    const Case cases[] = {
        {"pale grid, level", Rule, [](cv::Mat& s) { draw_grid(s, 244); }, {60, 44}},
        {"pale grid, upright", Rule, [](cv::Mat& s) { draw_grid(s, 244); }, {110, 56}},
        {"pale grid beside a ground almost as dark",
         Rule,
         [](cv::Mat& s) {
             cv::rectangle(s, {20, 20, 90, 73}, gray(230), cv::FILLED);
             draw_grid(s, 228);
         },
         {110, 56}},
        {"foot of a head that hides the rule below it",
         Rule,
         [](cv::Mat& s) {
             draw_grid(s, 212);
             cv::rectangle(s, {21, 21, 259, 23}, {0, 255, 255}, cv::FILLED);
             cv::line(s, {21, 44}, {279, 44}, {128, 255, 255});
         },
         {60, 44}},
        {"rows on grounds of two colours",
         Rule,
         [](cv::Mat& s) {
             cv::rectangle(s, {20, 44, 261, 24}, gray(235), cv::FILLED);
             draw_grid(s, 220);
         },
         {110, 56}},
        {"frame of a selected cell",
         Rule,
         [](cv::Mat& s) {
             draw_grid(s, 220);
             cv::rectangle(s, {109, 43, 92, 26}, {16, 124, 65}, 2);
         },
         {110, 56}},
        {"row of dots", Rule, [](cv::Mat& s) { draw_dots(s, 20); }, {23, 60}},
        {"row of dots between two grounds",
         Rule,
         [](cv::Mat& s) {
             cv::rectangle(s, {0, 0, 300, 60}, gray(225), cv::FILLED);
             draw_dots(s, 20);
         },
         {23, 60}},
        {"button",
         Gone,
         [](cv::Mat& s) {
             cv::rectangle(s, {20, 20, 90, 28}, gray(150));
         },
         {60, 20}},
        {"field in a cell",
         Gone,
         [](cv::Mat& s) {
             draw_grid(s, 200);
             cv::rectangle(s, {115, 48, 80, 17}, gray(150));
         },
         {115, 56}},
        {"letter",
         Kept,
         [](cv::Mat& s) {
             cv::rectangle(s, {50, 20, 3, 30}, gray(0), cv::FILLED);
         },
         {51, 30}},
        {"ground between letters and a rule",
         Kept,
         [](cv::Mat& s) {
             draw_grid(s, 212);
             for (int x = 24; x < 106; x += 3) cv::line(s, {x, 30}, {x + 1, 42}, gray(60));
         },
         {60, 43}},
        {"dots behind a text",
         Kept,
         [](cv::Mat& s) {
             cv::rectangle(s, {84, 50, 10, 11}, gray(0), cv::FILLED);
             draw_dots(s, 98);
         },
         {101, 60}},
        {"seam between two heads",
         Kept,
         [](cv::Mat& s) {
             cv::rectangle(s, {20, 20, 260, 24}, {60, 60, 180}, cv::FILLED);
             cv::line(s, {110, 20}, {110, 43}, {110, 110, 205});
         },
         {110, 30}},
        {"seam that looks almost like a rule",
         Kept,
         [](cv::Mat& s) {
             cv::rectangle(s, {20, 20, 260, 24}, gray(235), cv::FILLED);
             cv::line(s, {110, 20}, {110, 43}, gray(222));
             cv::line(s, {20, 44}, {280, 44}, gray(220));
         },
         {110, 30}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        RgbImage screen = *RgbImage::create(300, 120);
        cv::Mat pixels = mat_view(screen);
        c.draw(pixels);
        const cv::Mat before = pixels.clone();
        const GrayImage rules = lift_screen_rules(screen);
        EXPECT_EQ(rules.row(c.place.y)[c.place.x], c.result == Rule ? 0 : 255);
        EXPECT_EQ(pixels.at<cv::Vec3b>(c.place) == before.at<cv::Vec3b>(c.place), c.result == Kept);
    }
}

TEST(ScreenRules, AreNotTheRowsOfAButtonThatRunsFromOneColourIntoAnother) {
    RgbImage screen = *RgbImage::create(200, 60, 255);
    cv::Mat pixels = mat_view(screen);
    for (int y = 0; y < 24; ++y)
        pixels.row(20 + y).colRange(40, 150) = cv::Scalar(250 - 2 * y, 170 - 4 * y, 60 - 2 * y);
    const cv::Mat before = pixels.clone();
    const GrayImage rules = lift_screen_rules(screen);
    EXPECT_EQ(cv::countNonZero(mat_view(rules) == 0), 0);
    EXPECT_EQ(cv::norm(before, pixels, cv::NORM_INF), 0);
}

}  // namespace
}  // namespace lumora::preprocess
