#include "recognition/captured.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"
#include "recognition/region.h"
#include "store/image_file.h"

namespace lumora::recognition {
namespace {

// As a browser shows it: hair lines, and rows of text close to them.
TEST(RecognizeCaptured, FindsATableOnTheScreen) {
    RgbImage screen = *RgbImage::create(760, 330);
    cv::Mat pixels = preprocess::mat_view(screen);
    const int columns[] = {20, 60, 300, 520, 740}, rows[] = {20, 44, 120, 196, 290};
    for (const int y : rows)  // the last column has one cell below its head
        cv::line(pixels, {columns[0], y}, {columns[y == rows[2] || y == rows[3] ? 3 : 4], y}, {}, 1);
    for (const int x : columns) cv::line(pixels, {x, rows[0]}, {x, rows[4]}, {}, 1);
    const char* words[] = {"Contract number", "signed in March", "for two years", "and renewed"};
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            for (int line = 0; line < (r == 0 || c == 0 ? 1 : 4 - c % 2); ++line)
                cv::putText(pixels, c == 0 ? std::to_string(r) : words[line],
                            {columns[c] + 8, rows[r] + 17 + 17 * line}, cv::FONT_HERSHEY_SIMPLEX, 0.45, {}, 1,
                            cv::LINE_AA);

    const Models models;
    for (const char* ground : {"light", "dark"}) {
        SCOPED_TRACE(ground);
        const Page page = recognize_captured(models, screen.clone()).value();
        ASSERT_EQ(page.tables.size(), 1u);
        EXPECT_EQ(page.tables[0].rows, 4u);
        EXPECT_EQ(page.tables[0].cols, 4u);
        const Box table = polygon_box(page.tables[0].polygon);
        EXPECT_NEAR(table.x0, 20, 3);
        EXPECT_NEAR(table.y1, 290, 3);
        for (const Line& line : page.lines) EXPECT_LE(polygon_box(line.polygon).x1, 745) << line.text;
        for (std::uint8_t& byte : screen.bytes()) byte = static_cast<std::uint8_t>(255 - byte);
    }

    const Page empty = recognize_captured(models, *RgbImage::create(200, 100)).value();
    EXPECT_EQ(empty.status, PageStatus::Done);
    EXPECT_TRUE(empty.lines.empty());
}

// Capitals with their marks, one below the other, are no turned word.
TEST(RecognizeCaptured, KeepsTheFirstLettersOfRows) {
    const std::filesystem::path rows = std::filesystem::path(TEST_IMAGES) / "rows-of-a-screen.png";
    const Page page = recognize_captured(Models(), load_image_with_limits(rows).value()).value();
    EXPECT_EQ(std::ranges::count(page.lines, "Ống nhựa", &Line::text), 3);
}

TEST(RecognizeRegion, LeavesOutWhatTheFrameGrazes) {
    std::vector<Line> lines;
    for (const Box& box :
         {Box{60, -13, 80, 14}, Box{10, 24, 400, 52}, Box{10, 66, 400, 94}, Box{10, 106, 60, 121}})
        lines.push_back({.polygon = box_polygon(box)});
    drop_grazed_lines(lines, 140);
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(polygon_box(lines.front().polygon).y0, 24);
}

}  // namespace
}  // namespace lumora::recognition
