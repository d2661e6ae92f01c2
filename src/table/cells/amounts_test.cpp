#include "table/cells/amounts.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "table/cells/cell_lines.h"
#include "words/word_records.h"

namespace lumora::table {
namespace {

std::vector<std::string> restored(std::vector<std::string> column) {
    Table table{.id = "t", .rows = column.size(), .cols = 1};
    std::vector<Line> lines;
    for (std::size_t r = 0; r < column.size(); ++r) {
        table.cells.push_back({.id = std::to_string(r), .row_idx = r, .text = column[r]});
        lines.push_back({.id = cell_line_prefix(0, "t", std::to_string(r)) + "l0", .text = column[r]});
    }
    mend_by_columns(table, lines, 0);
    std::vector<std::string> texts;
    for (std::size_t r = 0; r < column.size(); ++r) {
        EXPECT_EQ(lines[r].text, table.cells[r].text);
        texts.push_back(table.cells[r].text);
    }
    return texts;
}

TEST(Amounts, StopsThatACopyLostComeBackWhereOthersHaveTheirs) {
    using Texts = std::vector<std::string>;
    EXPECT_EQ(restored({"2 032 113 000", "1.525 701.000", "5,120.148.000", "719.734.000", "12 1 2025"}),
              (Texts{"2.032.113.000", "1.525.701.000", "5.120.148.000", "719.734.000", "12 1 2025"}));
    const Texts spaced{"2 032 113 000", "1 525 701 000", "719 734 000"},
        fractions{"1.250.000,125", "2.300.000", "4.100.000"};
    EXPECT_EQ(restored(spaced), spaced);
    EXPECT_EQ(restored(fractions), fractions);
    EXPECT_EQ(restored({"12", "x", "0", "+", "P", "x", "x"}), (Texts{"12", "x", "O", "+", "P", "x", "x"}));
    EXPECT_EQ(restored({"x", "0", "12", "P"}), (Texts{"x", "0", "12", "P"}));
    EXPECT_EQ(restored({"1.250", "O", "31", "7"}), (Texts{"1.250", "0", "31", "7"}));
}

std::string doubtful_among(std::initializer_list<const char*> column) {
    Table table{.id = "t", .rows = column.size(), .cols = 1};
    std::vector<Line> lines;
    for (const char* text : column) {
        const std::string id = std::to_string(table.cells.size());
        table.cells.push_back({.id = id, .row_idx = table.cells.size(), .text = text});
        lines.push_back({.id = cell_line_prefix(0, "t", id) + "l0", .text = text, .score = 0.95f});
        lines.back().words.push_back({.span = WordSpan{0, 0.95f, 0, 0, 50, 20, text}});
    }
    mend_by_columns(table, lines, 0);
    std::string doubtful;
    for (const Line& line : lines)
        for (const WordSpan& word : list_low_confidence_words(line, review_threshold))
            doubtful += word.text + ' ';
    return doubtful;
}

TEST(Amounts, WithoutTheStopsOfTheOthersAreToBeReviewed) {
    EXPECT_EQ(doubtful_among({"2025", "1.525", "73595", "12.480", "9.250", "8.38791"}), "73595 8.38791 ");
    EXPECT_EQ(doubtful_among({"1.525", "12.480", "142 000", "142,000", "9.250", "7.125"}),
              "142.000 142,000 ");
    EXPECT_EQ(doubtful_among({"1.250,500", "2.340,125", "12,500"}), "") << "fractions";
    EXPECT_EQ(doubtful_among({"0312345678", "19036548881", "0901234567", "1.250.000", "125.000"}), "");
}

TEST(Amounts, TwoBelowEachOtherStayTwo) {
    Table table{.id = "t", .rows = 3, .cols = 1};
    std::vector<Line> lines;
    for (const char* text : {"1.525.000", "719.000", "4.320.000 260.000"}) {
        const std::string id = std::to_string(table.cells.size());
        table.cells.push_back({.id = id, .row_idx = table.cells.size(), .text = text});
        for (const std::string_view line : split_words(text))
            lines.push_back({.id = cell_line_prefix(0, "t", id) + "l0", .text = std::string(line)});
    }
    mend_by_columns(table, lines, 0);
    EXPECT_EQ(table.cells[2].text, "4.320.000 260.000");
}

TEST(Amounts, ANumberBesideAPriceIsNoPartOfIt) {
    using Texts = std::vector<std::string>;
    const Texts prices{"3 23.000", "3 138.000", "2 91.000"}, high{"3 138.000", "2 118.000", "256.000"};
    EXPECT_EQ(restored(prices), prices);
    EXPECT_EQ(restored(high), high);
    EXPECT_EQ(restored({"1.525.000", "719.000", "3 138.000"}), (Texts{"1.525.000", "719.000", "3.138.000"}));
}

}  // namespace
}  // namespace lumora::table
