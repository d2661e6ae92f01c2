#include "ocr/rows/rules.h"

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

    EXPECT_EQ(erase_rules(grey, ink, 16, 255, {{{0, 40, 400, 20}}, {}}).level.size(), 1u);

    EXPECT_EQ(cv::countNonZero(pixels(cv::Rect(90, 50, 40, 3))), 0);
    EXPECT_EQ(cv::countNonZero(pixels(cv::Rect(200, 40, 3, 20))), 3 * 20);
}

// A scan blurs corners, so that one rule can end a little before the other.
TEST(EraseRules, TakesTheSidesOfALowBox) {
    GrayImage grey = *GrayImage::create(400, 100, 255), ink = *GrayImage::create(400, 100, 0);
    cv::Mat pixels = preprocess::mat_view(ink);
    for (const int y : {20, 60}) pixels(cv::Rect(50, y, 200, 3)).setTo(255);
    for (const int x : {50, 248}) pixels(cv::Rect(x, 20, 3, 43)).setTo(255);
    const PixelRect page{0, 0, 400, 100};
    EXPECT_EQ(erase_rules(grey, ink, 16, 255, {{page}, {page}}).upright.size(), 2u);
    EXPECT_EQ(cv::countNonZero(pixels), 0);
}

// The page that is read can be a larger or a turned copy of the picture in which rules were sought.
TEST(RulePlaces, LieWhereTheRulesOfThePictureAreOnThePage) {
    GrayImage scan = *GrayImage::create(600, 400);
    cv::Mat pixels = preprocess::mat_view(scan);
    pixels.setTo(255);
    pixels(cv::Rect(100, 200, 400, 3)).setTo(0);
    pixels(cv::Rect(300, 100, 3, 250)).setTo(0);
    const preprocess::PagePicture picture(std::move(scan));
    const StraightPage doubled = straighten(picture.gray, {}, 2, 255).value();
    const RulePlaces places = find_rule_places(picture, doubled.back, 20);
    const auto holds = [](const std::vector<PixelRect>& areas, const PixelRect& rule) {
        return areas.size() == 1 && areas[0].x <= rule.x && areas[0].y <= rule.y &&
               areas[0].x + areas[0].width >= rule.x + rule.width &&
               areas[0].y + areas[0].height >= rule.y + rule.height;
    };
    EXPECT_TRUE(holds(places.level, {200, 400, 800, 6}));
    EXPECT_TRUE(holds(places.upright, {600, 200, 6, 500}));
}

}  // namespace
}  // namespace lumora::ocr
