#include "table/model/structure_decoder.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

namespace lumora::table {
namespace {

constexpr std::size_t row = 5, row_end = 6, cell = 7, cell_mid = 8, cell_end = 9, plain = 48, end = 49;
constexpr std::size_t columns(std::size_t n) {
    return 8 + n;
}
constexpr std::size_t rows(std::size_t n) {
    return 27 + n;
}

std::vector<float> spell(const std::vector<std::size_t>& tokens) {
    std::vector<float> scores(tokens.size() * 50);
    for (std::size_t k = 0; k < tokens.size(); ++k) scores[k * 50 + tokens[k]] = 0.9f;
    return scores;
}

TEST(StructureDecoder, ReadsCellsWithSpansAndBoxes) {
    const std::vector<std::size_t> tokens = {0,   1,     row,   plain,      plain,    row_end,  2,
                                             3,   row,   cell,  columns(2), cell_mid, cell_end, row_end,
                                             row, plain, plain, row_end,    4,        end};
    std::vector<float> boxes(tokens.size() * 8);
    const auto place = [&](std::size_t step, float x0, float y0, float x1, float y1) {
        const std::array corners = {x0, y0, x1, y0, x1, y1, x0, y1};
        std::ranges::copy(corners, boxes.begin() + static_cast<std::ptrdiff_t>(step * 8));
    };
    place(3, 0, 0, 0.5f, 0.2f);
    place(4, 0.5f, 0, 1, 0.2f);
    place(9, 0, 0.2f, 1, 0.4f);
    place(15, 0, 0.4f, 0.5f, 0.6f);
    place(16, 0.5f, 0.4f, 1, 0.6f);

    const auto table = decode_table_structure({boxes, spell(tokens)}, 1000, 500, 0);
    ASSERT_TRUE(table);
    EXPECT_EQ(table->rows, 3u);
    EXPECT_EQ(table->cols, 2u);
    ASSERT_EQ(table->cells.size(), 5u);
    EXPECT_EQ(table->html,
              "<table><thead><tr><td></td><td></td></tr></thead><tbody><tr><td colspan=\"2\"></td></tr>"
              "<tr><td></td><td></td></tr></tbody></table>");
    EXPECT_EQ(table->cells[2].id, "p0-t01-r1c0");
    EXPECT_EQ(table->cells[2].col_span, 2u);
    EXPECT_EQ(table->cells[2].polygon, box_polygon({0, 200, 1000, 400}));
    EXPECT_EQ(table->cells[4].polygon, box_polygon({500, 400, 1000, 500})) << "cut at the picture's edge";
    EXPECT_EQ(table->polygon, box_polygon({0, 0, 1000, 500}));
}

TEST(StructureDecoder, LaysOutOddSequences) {
    struct Case {
        const char* name;
        std::vector<std::size_t> tokens;
        std::uint64_t rows;  // 0: no table
        std::uint64_t cols;
        const char* last_cell;
    };
    const Case cases[] = {
        {"row span pushes the next row's cell aside",
         {row, cell, rows(2), cell_mid, cell_end, plain, plain, row_end, row, plain, row_end, end},
         2,
         3,
         "p0-t01-r1c1"},
        {"row without its end goes on",
         {row, plain, plain, row, plain, plain, row_end, row, plain, row_end},
         2,
         4,
         "p0-t01-r1c0"},
        {"span at the end adds rows",
         {row, plain, plain, plain, cell, rows(3), cell_mid, cell_end, row_end},
         3,
         4,
         "p0-t01-r0c3"},
        {"one row", {row, plain, plain, plain, plain, row_end}, 0, 0, ""},
        {"three cells", {row, plain, plain, row_end, row, plain, row_end}, 0, 0, ""},
        {"nothing behind the end",
         {0, row, plain, row_end, end, row, plain, plain, plain, row_end},
         0,
         0,
         ""},
        {"empty", {}, 0, 0, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto table = decode_table_structure({{}, spell(c.tokens)}, 100, 100, 0);
        ASSERT_EQ(table.has_value(), c.rows > 0);
        if (!table) continue;
        EXPECT_EQ(table->rows, c.rows);
        EXPECT_EQ(table->cols, c.cols);
        EXPECT_EQ(table->cells.back().id, c.last_cell);
    }
}

}  // namespace
}  // namespace lumora::table
