#include "line_style/typography.h"

#include <gtest/gtest.h>

#include <opencv2/imgproc.hpp>

#include "preprocess/opencv_view.h"
#include "preprocess/page_test.h"
#include "store/line_flags.h"
#include "store/word_flags.h"

namespace lumora::line_style {
namespace {

using namespace preprocess::test;

struct Word {
    const char* text;
    int x, width, stroke;
};

Line write_line(RgbImage& page, int y, std::initializer_list<Word> words) {
    Line line{.polygon = box_polygon({100, static_cast<float>(y) - 45, 900, static_cast<float>(y) + 15})};
    std::uint64_t index = 0;
    for (const Word& word : words) {
        write(page, word.text, word.x, y, 30, word.stroke);
        line.text += (index ? " " : "") + std::string(word.text);
        const std::uint64_t place = index++;
        line.words.emplace_back().span = WordSpan{place,
                                                  0.9f,
                                                  static_cast<float>(word.x),
                                                  line.polygon[0].y,
                                                  static_cast<float>(word.x + word.width),
                                                  line.polygon[2].y,
                                                  word.text};
    }
    return line;
}

// Makes the text from x0 to x1 with its baseline at y italic.
void slant(RgbImage& page, int x0, int x1, int y, double by) {
    const cv::Mat text = preprocess::mat_view(page)(cv::Range(y - 35, y + 12), cv::Range(x0, x1));
    const cv::Mat turn = (cv::Mat_<double>(2, 3) << 1, -by, by * 35, 0, 1, 0);
    cv::warpAffine(text.clone(), text, turn, text.size(), cv::INTER_LINEAR, cv::BORDER_REPLICATE);
}

TEST(Typography, MarksBoldWordsAndLines) {
    RgbImage page = white_page();
    std::vector<Line> lines = {
        write_line(page, 200, {{"Quyet", 100, 110, 2}, {"dinh", 230, 80, 2}, {"nay", 330, 70, 2}}),
        write_line(page, 300, {{"Quyet", 100, 110, 8}, {"dinh", 230, 80, 8}, {"nay", 330, 70, 8}}),
        {.polygon = box_polygon({100, 400, 500, 440}), .text = "nothing there"},
    };
    tag_styles(to_gray(page), lines);
    tag_styles(to_gray(page), lines);
    EXPECT_EQ(stored_flags(lines[0]).size(), 3u);
    EXPECT_EQ(stored_flags(lines[1]).size(), 7u);
    EXPECT_EQ(lines[1].words[1].bold, "dinh");
    EXPECT_TRUE(has_flag(lines[1], flag::bold));
    EXPECT_TRUE(lines[2].flags.empty());
}

// Figures and short rows show their style badly.
TEST(Typography, DoubtfulWordsFollowTheirNeighbours) {
    RgbImage page = white_page();
    std::vector<Line> lines = {
        write_line(page, 200,
                   {{"Luat", 100, 80, 2},
                    {"so", 200, 45, 2},
                    {"ngay", 265, 90, 2},
                    {"19", 375, 45, 2},
                    {"thang", 440, 110, 2},
                    {"2015;", 570, 110, 2}}),
        write_line(page, 250, {{"Nghi", 100, 80, 2}, {"dinh", 200, 80, 2}, {"nay", 300, 70, 2}}),
        write_line(page, 400, {{"TT", 100, 50, 8}}),
    };
    slant(page, 90, 565, 200, 0.3);
    slant(page, 565, 800, 200, 0.1);
    slant(page, 90, 800, 250, 0.3);
    flag_bold_words(to_gray(page), lines);
    EXPECT_TRUE(lines[0].words[5].italic == "2015;");
    EXPECT_TRUE(lines[2].words[0].bold == "TT");
}

// "1. Giao So ...", "A. Hue": a sign says little, and those of all items much.
TEST(Typography, MarkersOfItemsAreJudgedTogether) {
    for (const auto& [first, stroke] : {std::pair{'1', 2}, {'1', 8}, {'A', 2}, {'A', 8}}) {
        RgbImage page = white_page();
        std::vector<Line> lines;
        for (int i = 0; i < 4; ++i) {
            const std::string number = {static_cast<char>(first + i), '.'};
            lines.push_back(write_line(page, 200 + 100 * i,
                                       {{number.c_str(), 100, 40, stroke},
                                        {"Quyet", 160, 110, 2},
                                        {"dinh", 290, 80, 2},
                                        {"nay", 390, 70, 2}}));
        }
        tag_styles(to_gray(page), lines);
        for (const Line& line : lines) {
            EXPECT_EQ(line.words[0].bold.has_value(), stroke == 8) << line.text;
            EXPECT_FALSE(line.words[1].bold) << line.text;
        }
    }
}

// The letters above the words of an index, and marks in a table.
TEST(Typography, SingleLettersAreJudgedTogether) {
    for (const int stroke : {2, 8}) {
        RgbImage page = white_page();
        std::vector<Line> lines;
        for (const int y : {200, 300, 400, 500})
            lines.push_back(write_line(page, y, {{y % 200 ? "D" : "B", 100, 30, stroke}}));
        tag_styles(to_gray(page), lines);
        for (const Line& line : lines) EXPECT_EQ(has_flag(line, flag::bold), stroke == 8);
    }
}

// Copies of copies and photographs out of focus thicken everything.
TEST(Typography, HeavyPageIsNotAllBold) {
    struct Case {
        const char* name;
        int plain, bold;  // strokes
        double blur;
    };
    for (const auto& [name, plain, bold, blur] :
         {Case{"copy", 3, 8, 0}, Case{"dark copy", 5, 12, 0}, Case{"photograph", 3, 9, 2}}) {
        SCOPED_TRACE(name);
        RgbImage page = white_page();
        std::vector<Line> lines;
        for (int i = 0; i < 9; ++i) {
            const int stroke = i < 2 ? bold : plain;
            lines.push_back(write_line(page, 150 + 60 * i,
                                       {{"Quyet", 100, 110, stroke},
                                        {"dinh", 230, 80, stroke},
                                        {"nay", 330, 70, stroke},
                                        {"thanh", 420, 110, stroke},
                                        {"lap", 550, 60, stroke}}));
        }
        if (blur > 0) cv::GaussianBlur(preprocess::mat_view(page), preprocess::mat_view(page), {}, blur);
        tag_styles(to_gray(page), lines);
        for (std::size_t i = 0; i < lines.size(); ++i) EXPECT_EQ(has_flag(lines[i], flag::bold), i < 2) << i;
    }
}

TEST(Typography, RuleAlongLineIsNoInkOfItsLetters) {
    RgbImage page = white_page();
    std::vector<Line> lines = {
        write_line(page, 200, {{"Quyet", 100, 110, 8}, {"dinh", 230, 80, 8}, {"nay", 330, 70, 8}})};
    fill(page, 90, 156, 800, 3);
    flag_bold_words(to_gray(page), lines);
    EXPECT_EQ(stored_flags(lines[0]).size(), 6u);
}

TEST(Typography, DotsToWriteOnSayNothingOfTheirLabel) {
    RgbImage page = white_page();
    const std::string dots(70, '.');
    std::vector<Line> lines = {
        write_line(page, 200, {{"Quyet", 100, 110, 2}, {"dinh", 230, 80, 2}, {dots.c_str(), 330, 570, 6}}),
        write_line(page, 300, {{"Quyet", 100, 110, 8}, {"dinh", 230, 80, 8}, {dots.c_str(), 330, 570, 6}}),
    };
    flag_bold_words(to_gray(page), lines);
    EXPECT_EQ(stored_flags(lines[0]).size(), 3u);
    EXPECT_EQ(stored_flags(lines[1]).size(), 5u);
}

}  // namespace
}  // namespace lumora::line_style
