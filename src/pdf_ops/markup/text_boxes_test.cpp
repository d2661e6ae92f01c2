/*
 * Draws pages out of plain filled boxes and checks that the finder gives back the boxes that stand
 * for words. The pictures try one hindrance at a time: dark ground, rules, table frames, staggered
 * columns and ink between lines. The last test needs no picture and calls cut_lines_at_gaps on
 * boxes made by hand, comparing only the line keys.
 */
#include "pdf_ops/markup/text_boxes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace lumora::pdf_ops {
namespace {

struct PixelBox {
    std::uint32_t x0, y0, x1, y1;
};

// At 720 by 960 a cell of the finder's grid is exactly one pixel, so results can be compared with
// the drawn edges. The right and lower edges of a box are not painted.
RgbImage draw(std::uint8_t paper, std::uint8_t ink, const std::vector<PixelBox>& boxes) {
    RgbImage image = std::move(*RgbImage::create(720, 960, paper));
    for (const auto& [x0, y0, x1, y1] : boxes)
        for (std::uint32_t y = y0; y < y1; ++y)
            std::fill_n(image.row(y).data() + std::size_t{x0} * 3, (x1 - x0) * std::size_t{3}, ink);
    return image;
}

void expect_near(const NormRect& found, const PixelBox& expected) {
    EXPECT_NEAR(found.x0 * 720, expected.x0, 0.01);
    EXPECT_NEAR(found.y0 * 960, expected.y0, 0.01);
    EXPECT_NEAR(found.x1 * 720, expected.x1, 0.01);
    EXPECT_NEAR(found.y1 * 960, expected.y1, 0.01);
}

TEST(TextBoxes, FindsWordsOfAPicture) {
    const std::vector<PixelBox> words = {{100, 100, 160, 112}, {170, 100, 260, 112}, {100, 130, 200, 142}};
    struct Case {
        const char* name;
        std::uint8_t paper;
        std::uint8_t ink;
        std::vector<PixelBox> more;
    };
    // The lone rule is 700 cells wide, above the 633 that a row of text may fill. The frame is
    // only 510 wide and has to be found by its uprights, whose 62 rows just pass the 60 needed.
    // The picture is dropped for its height.
    const Case cases[] = {
        {"dark on light", 255, 0, {}},
        {"light on dark", 20, 255, {}},
        {"a rule across the page is no word", 255, 0, {{10, 200, 710, 203}}},
        {"nor are the frames of a table",
         255,
         0,
         {{90, 90, 600, 92},
          {90, 121, 600, 123},
          {90, 150, 600, 152},
          {90, 90, 92, 152},
          {598, 90, 600, 152}}},
        {"nor is a picture", 255, 0, {{100, 300, 600, 800}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<PixelBox> all = words;
        all.insert(all.end(), c.more.begin(), c.more.end());
        const auto boxes = detect_text_boxes_in_image(draw(c.paper, c.ink, all));
        ASSERT_EQ(boxes.size(), words.size());
        for (std::size_t i = 0; i < words.size(); ++i) expect_near(boxes[i].rect, words[i]);
        EXPECT_EQ(boxes[0].line, boxes[1].line);
        EXPECT_NE(boxes[0].line, boxes[2].line);
    }
    // Pages without ink, light and dark, and a picture below the least width of 16 give nothing.
    EXPECT_TRUE(detect_text_boxes_in_image(draw(255, 0, {})).empty());
    EXPECT_TRUE(detect_text_boxes_in_image(draw(0, 0, {})).empty());
    EXPECT_TRUE(detect_text_boxes_in_image(*RgbImage::create(15, 100, 0)).empty());
}

// Lines that stand level with one another only here and there.
TEST(TextBoxes, SplitsColumns) {
    // The right column stands 10 pixels lower, so no row is free of ink and all lines form one
    // band. It is parted at the blank of 115 pixels between the columns, while the 15 between
    // words are too narrow.
    std::vector<PixelBox> words;
    for (std::uint32_t i = 0; i < 8; ++i) {
        for (std::uint32_t x = 60; x < 300; x += 80) {
            words.push_back({x, 100 + i * 20, x + 65, 112 + i * 20});
            words.push_back({x + 340, 110 + i * 20, x + 405, 122 + i * 20});
        }
    }
    EXPECT_EQ(detect_text_boxes_in_image(draw(255, 0, words)).size(), words.size());
}

// As on a screen: rows of the cells don't stand level, and only a part of the page is there.
TEST(TextBoxes, KeepsToTheCellsOfATable) {
    // Left and right cells are staggered by 11 pixels, which leaves no common blank row; only the
    // upright rules can part them.
    std::vector<PixelBox> words;
    for (std::uint32_t i = 0; i < 6; ++i) words.push_back({20, 20 + i * 22, 180, 36 + i * 22});
    for (std::uint32_t i = 0; i < 5; ++i) words.push_back({220, 31 + i * 22, 380, 47 + i * 22});
    std::vector<PixelBox> all = words;
    for (const std::uint32_t x : {10u, 200u, 390u}) all.push_back({x, 10, x + 2, 170});
    for (const std::uint32_t y : {10u, 168u}) all.push_back({10, y, 392, y + 2});
    const auto boxes = detect_text_boxes_in_image(cut_out(draw(255, 0, all), {0, 0, 400, 180}));
    ASSERT_EQ(boxes.size(), words.size());
    // Sorted by height, the boxes come from the left and the right cell in turn, so neighbours in
    // the list must never share a line.
    for (std::size_t i = 1; i < boxes.size(); ++i) EXPECT_NE(boxes[i].line, boxes[i - 1].line);
}

// Marks above and below the letters leave no row between the lines free of ink.
TEST(TextBoxes, PartsCloseLines) {
    std::vector<PixelBox> words, marks;
    // The marks fill the 10 rows between the words with 20 cells each, against 400 in a row of
    // words. The blanks of 20 pixels between words stay just below the 21 that would make columns.
    for (std::uint32_t i = 0; i < 5; ++i)
        for (std::uint32_t x = 100; x < 600; x += 100) {
            words.push_back({x, 100 + i * 18, x + 80, 108 + i * 18});
            marks.push_back({x + 10, 108 + i * 18, x + 14, 118 + i * 18});
        }
    std::vector<PixelBox> all = words;
    all.insert(all.end(), marks.begin(), marks.end());
    const auto boxes = detect_text_boxes_in_image(draw(255, 0, all));
    ASSERT_EQ(boxes.size(), words.size());
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        // The marks go to one line or another and may make a box higher than its word, so the box
        // need only contain the word's height.
        EXPECT_LE(boxes[i].rect.y0 * 960, static_cast<float>(words[i].y0) + 0.1f);
        EXPECT_GE(boxes[i].rect.y1 * 960, static_cast<float>(words[i].y1) - 0.1f);
    }
}

TEST(TextBoxes, LinesAreCutAtWideGaps) {
    struct Case {
        const char* name;
        std::vector<TextBox> boxes;
        std::vector<std::uint64_t> lines;
    };
    const auto box = [](std::uint64_t line, float x0, float x1, float height) {
        return TextBox{{x0, 0.5f, x1, 0.5f + height}, line};
    };
    // The widest gap allowed is 0.066 for heights of 0.03. It is held to at least 0.025 for the
    // small words and at most 0.1 for the large ones, where a blank of 0.09 stays and one of 0.11
    // cuts.
    const Case cases[] = {
        {"from right to left",
         {box(7, 0.3f, 0.4f, 0.03f), box(7, 0, 0.1f, 0.03f), box(9, 0, 0.1f, 0.03f)},
         {2, 1, 3}},
        {"a wide word reaches over the gap",
         {box(0, 0, 0.35f, 0.01f), box(0, 0.1f, 0.2f, 0.01f), box(0, 0.36f, 0.4f, 0.01f)},
         {1, 1, 1}},
        {"large letters have wide blanks",
         {box(0, 0, 0.1f, 0.9f), box(0, 0.19f, 0.3f, 0.9f), box(0, 0.41f, 0.5f, 0.9f)},
         {1, 1, 2}},
    };
    // Takes a copy of each case, because the call rewrites the keys in place.
    for (auto [name, boxes, lines] : cases) {
        SCOPED_TRACE(name);
        cut_lines_at_gaps(boxes);
        for (std::size_t i = 0; i < lines.size(); ++i) EXPECT_EQ(boxes[i].line, lines[i]) << i;
    }
}

}  // namespace
}  // namespace lumora::pdf_ops
