#include "table/cells/amounts.h"

#include <gtest/gtest.h>

#include "table/cells/cell_lines.h"

namespace lumora::table {
namespace {

std::vector<std::string> restored(std::vector<std::string> column) {
    Table table{.id = "t", .rows = column.size(), .cols = 1};
    std::vector<Line> lines;
    for (std::size_t r = 0; r < column.size(); ++r) {
        table.cells.push_back({.id = std::to_string(r), .row_idx = r, .text = column[r]});
        lines.push_back({.id = cell_line_prefix(0, "t", std::to_string(r)) + "l0", .text = column[r]});
    }
    restore_stops(table, lines, 0);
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
}

}  // namespace
}  // namespace lumora::table
