#include "preprocess/typography.h"

#include <gtest/gtest.h>

#include "postprocess/word_records.h"
#include "preprocess/page_test.h"

namespace lumora::preprocess {
namespace {

using namespace test;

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
        line.flags.push_back(
            format_word_span_flag({index++, 0.9f, static_cast<float>(word.x), line.polygon[0].y,
                                   static_cast<float>(word.x + word.width), line.polygon[2].y, word.text}));
    }
    return line;
}

TEST(Typography, MarksBoldWordsAndLines) {
    RgbImage page = white_page();
    std::vector<Line> lines = {
        write_line(page, 200, {{"Quyet", 100, 110, 2}, {"dinh", 230, 80, 2}, {"nay", 330, 70, 2}}),
        write_line(page, 300, {{"Quyet", 100, 110, 8}, {"dinh", 230, 80, 8}, {"nay", 330, 70, 8}}),
        {.polygon = box_polygon({100, 400, 500, 440}), .text = "nothing there"},
    };
    flag_bold_words(page, lines);
    tag_line_styles(page, lines);
    tag_line_styles(page, lines);
    EXPECT_EQ(lines[0].flags.size(), 3u);
    ASSERT_EQ(lines[1].flags.size(), 7u);
    EXPECT_EQ(lines[1].flags[4], "word-bold:1:dinh");
    EXPECT_TRUE(has_flag(lines[1], flag::bold));
    EXPECT_TRUE(lines[2].flags.empty());
}

TEST(Typography, DotsToWriteOnSayNothingOfTheirLabel) {
    RgbImage page = white_page();
    const std::string dots(70, '.');
    std::vector<Line> lines = {
        write_line(page, 200, {{"Quyet", 100, 110, 2}, {"dinh", 230, 80, 2}, {dots.c_str(), 330, 570, 6}}),
        write_line(page, 300, {{"Quyet", 100, 110, 8}, {"dinh", 230, 80, 8}, {dots.c_str(), 330, 570, 6}}),
    };
    flag_bold_words(page, lines);
    EXPECT_EQ(lines[0].flags.size(), 3u);
    EXPECT_EQ(lines[1].flags.size(), 5u);
}

}  // namespace
}  // namespace lumora::preprocess
