#include "table/model/model_tables.h"

#include <gtest/gtest.h>

#include "store/page_drawer.h"

namespace lumora::table {
namespace {

// A table with rules, drawn at (300, 400), as the recognition sees it.
testing::PageDrawer page_with_table() {
    testing::PageDrawer page(1400, 1200);
    constexpr int columns[] = {300, 700, 900, 1100};
    for (int r = 0; r <= 5; ++r) page.horizontal(400 + 60 * r, columns[0], columns[3]);
    for (const int x : columns) page.vertical(x, 400, 700);
    for (int r = 0; r < 5; ++r)
        for (int c = 0; c < 3; ++c) {
            const int x = columns[c] + 20;
            const int y = 415 + 60 * r;
            for (int letter = 0; letter < 6; ++letter)
                page.fill(x + 18 * letter, y, x + 18 * letter + 10, y + 28, testing::black);
            page.text(r == 0 ? "Số tiền" : "1.234.567",
                      {static_cast<float>(x), static_cast<float>(y), static_cast<float>(x + 100),
                       static_cast<float>(y + 28)});
        }
    return page;
}

TEST(ModelTables, ReadsTheTableOfARegion) {
    const auto page = page_with_table();
    const LayoutRegion region{
        .role = LayoutRole::Table,
        .polygon = box_polygon({345, 400, 1100, 700}),  // cuts through the first column's text
        .score = 0.9f};
    LazySlanetModel model;
    std::vector<Table> found;
    std::vector<Line> lines = page.lines();
    for (Line& line : lines) {  // of two words each, so that their places count
        const Box box = polygon_box(line.polygon);
        line.text = "Cột này";
        line.words = {{.span = WordSpan{0, 1, box.x0, box.y0, box.x0 + 45, box.y1, "Cột"}},
                      {.span = WordSpan{1, 1, box.x0 + 55, box.y0, box.x1, box.y1, "này"}}};
    }
    add_model_tables(model, page.image(), 0, lines, {&region, 1}, found);
    ASSERT_EQ(found.size(), 1u);
    const Table& table = found[0];
    EXPECT_EQ(table.id, "p0-tbl-slanet-1");
    EXPECT_EQ(table.rows, 5u);
    EXPECT_EQ(table.cols, 3u);
    EXPECT_NEAR(table.polygon[0].x, 300, 12);
    EXPECT_NEAR(table.polygon[2].y, 700, 12);
    for (const TableCell& cell : table.cells) EXPECT_EQ(cell.text, "Cột này") << cell.id;

    // Once it is known the region is taken.
    add_model_tables(model, page.image(), 0, page.lines(), {&region, 1}, found);
    EXPECT_EQ(found.size(), 1u);
}

TEST(ModelTables, TextInColumnsIsNoTable) {
    const auto page = page_with_table();
    Table table{.polygon = box_polygon({300, 400, 1100, 700}), .rows = 5, .cols = 3};
    for (std::size_t r = 0; r < 5; ++r)
        for (std::size_t c = 0; c < 3; ++c)
            table.cells.push_back({.row_idx = r, .col_idx = c, .text = "1.234"});
    EXPECT_TRUE(accept_slanet_table(table, page.lines(), {}));

    Table party = table;  // of a contract
    for (TableCell& cell : party.cells)
        if (cell.col_idx == 0) cell.text = cell.row_idx % 2 == 0 ? "Điện thoại" : "Mã số thuế";
    EXPECT_FALSE(accept_slanet_table(party, page.lines(), {}));

    std::vector<Line> prose;  // no gaps in the rows
    for (float y = 410; y < 700; y += 40)
        prose.push_back({.polygon = box_polygon({300, y, 1100, y + 30}), .text = "chữ"});
    EXPECT_FALSE(accept_slanet_table(table, prose, {}));
    for (std::size_t i = 5; i < table.cells.size(); ++i) table.cells[i].text.clear();
    EXPECT_FALSE(accept_slanet_table(table, page.lines(), {})) << "five cells with text";
}

}  // namespace
}  // namespace lumora::table
