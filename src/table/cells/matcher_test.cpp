#include "table/cells/matcher.h"

#include <gtest/gtest.h>

#include "store/line_flags.h"
#include "store/word_flags.h"

namespace lumora::table {
namespace {

Line row_wide_line() {
    Line line{
        .polygon = box_polygon({5, 10, 195, 30}), .text = "12 abc 7", .auto_text = "12 abc 7", .score = 0.8f};
    const WordSpan words[] = {
        {2, 0.9f, 180, 10, 190, 30, "7"}, {0, 0.7f, 10, 10, 30, 30, "12"}, {1, 0.8f, 40, 10, 70, 30, "abc"}};
    line.words.resize(3);
    for (const WordSpan& word : words) line.words[word.word_idx].span = word;
    line.word_count = 3;
    return line;
}

Table two_cells() {
    Table table;
    table.cells = {{.id = "a", .polygon = box_polygon({0, 0, 100, 40}), .score = 0.95f},
                   {.id = "b", .polygon = box_polygon({100, 0, 200, 40}), .score = 0.95f}};
    return table;
}

TEST(Matcher, CutsALineOverCellsByItsWords) {
    Table table = two_cells();
    match_lines_to_table_cells(table, std::vector{row_wide_line()});
    EXPECT_EQ(table.cells[0].text, "12 abc");
    EXPECT_EQ(table.cells[1].text, "7");
    EXPECT_FLOAT_EQ(table.cells[0].score, 0.7f);

    const auto pieces = distribute_lines(table.cells, std::vector{row_wide_line()});
    ASSERT_EQ(pieces[1].size(), 1u);
    EXPECT_EQ(stored_flags(pieces[1][0]),
              (std::vector<std::string>{"word-span:0:9000:180.0,10.0,190.0,30.0:7", "word-count:1"}));
}

TEST(Matcher, JoinsRowsOfACellThatWideBlanksParted) {
    const auto word = [](const char* text, float x, float y) {
        Line line{.polygon = box_polygon({x, y, x + 15, y + 8}), .text = text, .auto_text = text};
        line.words = {{.span = WordSpan{0, 0.9f, x, y, x + 15, y + 8, text}}};
        return line;
    };
    const std::vector lines{word("số", 70, 6),       word("Nghị", 5, 5), word("định", 40, 5),
                            word("165/2024", 5, 21), word("60", 105, 5), word("ngày", 180, 5)};
    std::vector<std::string> texts;
    for (const Line& line : make_cell_lines(0, two_cells(), lines)) texts.push_back(line.text);
    EXPECT_EQ(texts, (std::vector<std::string>{"Nghị định số", "165/2024", "60", "ngày"}));
}

TEST(Matcher, FillsOnlyBlankCells) {
    Table table = two_cells();
    table.cells[0].text = "written";
    fill_blank_cells(table, std::vector{row_wide_line()});
    EXPECT_EQ(table.cells[0].text, "written");
    EXPECT_EQ(table.cells[1].text, "7");
}

TEST(Matcher, FillsABlankCellWithWordsOfTheNextOne) {
    for (const std::size_t whole : {0, 1}) {
        Table table = two_cells();
        table.cells[whole].text = "12 abc 7";
        fill_blank_cells(table, std::vector{row_wide_line()});
        EXPECT_EQ(table.cells[0].text, "12 abc");
        EXPECT_EQ(table.cells[1].text, "7");
    }
}

TEST(Matcher, DropsPiecesOfRulesThatWereReadAsText) {
    const auto at = [](const char* text, float y, float x = 35, float width = 30) {
        return Line{.polygon = box_polygon({x - width / 2, y - 10, x + width / 2, y + 10}), .text = text};
    };
    std::vector<Line> lines{at("–", 38),   at("-", 20),       at(".......", 2), at("........ -", 38),
                            at("___", 39), at("1", 20, 3, 4), at("12", 38)};
    const Table table = two_cells();
    drop_rests_of_rules(lines, {&table, 1});
    ASSERT_EQ(lines.size(), 2u);  // the dash in the middle says "none"
    EXPECT_EQ(lines[0].text, "-");
    EXPECT_EQ(lines[1].text, "12");
}

TEST(Matcher, EmptiesCellsWhoseTextsWereReadAsOneWord) {
    const auto left_texts = [](Box word) {
        Table table = two_cells();
        table.cells[0].text = "1", table.cells[1].text = "2";
        Line line{.polygon = box_polygon(word), .text = "12"};
        line.words = {{.span = WordSpan{0, 0.9f, word.x0, word.y0, word.x1, word.y1, "12"}}};
        clear_joined_cells(table, {&line, 1});
        return table.cells[0].text + table.cells[1].text;
    };
    const Box border = polygon_box(two_cells().cells[1].polygon);
    EXPECT_EQ(left_texts({border.x0 - 20, 10, border.x0 + 20, 30}), "");
    EXPECT_EQ(left_texts({border.x0 - 38, 10, border.x0 + 2, 30}), "12");
}

TEST(Matcher, NeverCutsByWordsThatNoLongerHold) {
    for (const bool stale : {true, false}) {
        Line line = row_wide_line();
        if (stale)
            add_flag(line, flag::word_spans_stale);
        else
            line.status = TextStatus::Edited;
        Table table = two_cells();
        match_lines_to_table_cells(table, std::vector{line});
        EXPECT_EQ(table.cells[0].text, "");
        EXPECT_EQ(table.cells[1].text, "12 abc 7");
    }
}

}  // namespace
}  // namespace lumora::table
