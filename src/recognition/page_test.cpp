/*
 * Runs recognize_page from raw image to finished page on pictures drawn in memory. Each test draws
 * through the cv::Mat of mat_view, which shares its pixels with the RgbImage, then passes that
 * image on with default Models. The expectations look at the lines, tables, layout regions and
 * warning that come back.
 */
#include "recognition/page.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"

namespace lumora::recognition {

TEST(RecognizePage, SaysThatSomeOfTooMuchPrintWasNotRead) {
    RgbImage picture = *RgbImage::create(2400, 2500);
    cv::Mat pixels = preprocess::mat_view(picture);
    // 82 rows of 70 digits make 5740 marks. x + y is even throughout, so only 2, 4, 6 and 8
    // appear: at (20, 40), 60 % 8 = 4 gives 6.
    for (int y = 40; y < 2480; y += 30)
        for (int x = 20; x < 2380; x += 34)
            cv::putText(pixels, std::to_string(2 + (x + y) % 8), {x, y}, cv::FONT_HERSHEY_SIMPLEX, 0.5, {}, 1,
                        cv::LINE_AA);
    PageRequest request;
    request.options.detect_tables = request.options.detect_layout = false;
    const Page page = recognize_page(Models(), picture, request).value().page;
    EXPECT_GT(page.lines.size(), 4000u);
    // The Vietnamese words mean "a part has not yet been read"; value_or turns a missing warning
    // into a failed search.
    EXPECT_NE(page.error.value_or("").find("một phần chưa được đọc"), std::string::npos);
}

TEST(RecognizePage, TheGrainOfADeskIsNoText) {
    RgbImage picture = *RgbImage::create(1650, 2300);
    cv::Mat pixels = preprocess::mat_view(picture);
    pixels.setTo(cv::Scalar(255, 255, 255));
    // The fixed seed repeats the strokes on every run. uniform leaves out its upper bound, so
    // their ends lie 14 to 23 pixels apart.
    cv::RNG random(12);
    for (int i = 0; i < 400; ++i) {
        const cv::Point start(random.uniform(50, 1550), random.uniform(50, 2250));
        cv::line(pixels, start, start + cv::Point(random.uniform(14, 24), 0), {}, 4);
    }
    const Page page = recognize_page(Models(), picture, {}).value().page;
    EXPECT_TRUE(page.lines.empty());
    EXPECT_TRUE(page.tables.empty());
}

TEST(RecognizePage, APlanIsOnePicture) {
    RgbImage picture = *RgbImage::create(1650, 1200);
    cv::Mat pixels = preprocess::mat_view(picture);
    pixels.setTo(cv::Scalar(255, 255, 255));
    const cv::Rect plan(200, 150, 1200, 600);
    cv::rectangle(pixels, plan, {}, 5);
    for (const int x : {500, 1000}) cv::line(pixels, {x, 150}, {x, 750}, {}, 4);
    // Starts at the first inner wall, so the left room keeps its full height and the plan has five
    // rooms.
    cv::line(pixels, {500, 400}, {1400, 400}, {}, 4);
    for (int i = 0; i < 3; ++i)
        cv::putText(pixels, "The rooms of the first floor and the stairs", {200, 850 + 60 * i},
                    cv::FONT_HERSHEY_SIMPLEX, 1, {}, 2, cv::LINE_AA);
    const Page page = recognize_page(Models(), picture, {}).value().page;
    EXPECT_TRUE(page.tables.empty());
    const auto shows_plan = [&](const LayoutRegion& region) {
        // The plan is 1200 pixels wide and its widest room 500, so no single room can pass for the
        // whole.
        return region.role == LayoutRole::Figure && polygon_box(region.polygon).width() > 1150;
    };
    EXPECT_EQ(std::ranges::count_if(page.layout_regions, shows_plan), 1);
    // Without the width, so that a room found as a second figure fails too.
    EXPECT_EQ(std::ranges::count(page.layout_regions, LayoutRole::Figure, &LayoutRegion::role), 1);
}

// Its frame leans as that of a stamp may.
TEST(RecognizePage, ALeaningPlanIsNoStamp) {
    RgbImage picture = *RgbImage::create(1650, 1200);
    cv::Mat pixels = preprocess::mat_view(picture);
    pixels.setTo(cv::Scalar(255, 255, 255));
    // The top edge rises 25 pixels over 400, about 3.6 degrees.
    const std::vector<cv::Point> plan = {{400, 130}, {800, 105}, {815, 385}, {415, 410}};
    cv::polylines(pixels, plan, true, {}, 4, cv::LINE_AA);
    for (int i = 0; i < 8; ++i)
        cv::putText(pixels, "The rooms of the first floor and the stairs", {200, 520 + 60 * i},
                    cv::FONT_HERSHEY_SIMPLEX, 1, {}, 2, cv::LINE_AA);
    const Page page = recognize_page(Models(), picture, {}).value().page;
    EXPECT_EQ(std::ranges::count(page.layout_regions, LayoutRole::Seal, &LayoutRegion::role), 0);
    EXPECT_EQ(std::ranges::count(page.layout_regions, LayoutRole::Figure, &LayoutRegion::role), 1);
}

// So closely that the sides of the sheet are not seen.
TEST(RecognizePage, ReadsAPagePhotographedAtAnAngle) {
    constexpr int count = 25;
    const std::string text = "The parties have agreed upon the following terms";
    const cv::Point2f from[] = {{0, 0}, {1600, 0}, {1600, 2000}, {0, 2000}};
    // The left side keeps its 2000 pixels while the right shrinks to 1560, so the rows converge
    // and no single rotation levels them.
    const cv::Point2f to[] = {{0, 0}, {1600, 240}, {1600, 1800}, {0, 2000}};
    const cv::Mat turn = cv::getPerspectiveTransform(from, to);
    for (const int paper : {255, 30}) {  // a sheet, then a dark screen
        const cv::Scalar ground = cv::Scalar::all(paper), letters = cv::Scalar::all(255 - paper);
        RgbImage picture = *RgbImage::create(1600, 2000);
        cv::Mat pixels = preprocess::mat_view(picture), flat(pixels.size(), CV_8UC3, ground);
        for (int i = 0; i < count; ++i)
            cv::putText(flat, text, {250, 200 + 64 * i}, cv::FONT_HERSHEY_COMPLEX, 1, letters, 2,
                        cv::LINE_AA);
        // The result has the size and type of pixels, so it is written into the memory of picture;
        // otherwise OpenCV would allocate a new one and picture would stay undrawn.
        cv::warpPerspective(flat, pixels, turn, flat.size(), cv::INTER_AREA, cv::BORDER_CONSTANT, ground);
        RecognizedPage read = recognize_page(Models(), picture, {}).value();
        EXPECT_EQ(std::ranges::count(read.page.lines, text, &Line::text), count) << paper;
        EXPECT_EQ(read.processed.width(), read.page.width);
        // Letters cover little of the page, so the mean stays near the ground and shows whether
        // dark was turned to light.
        EXPECT_EQ(cv::mean(preprocess::mat_view(read.processed))[0] > 128, paper > 128);  // as people saw it
    }
}

}  // namespace lumora::recognition
