#include "table/record/continuation.h"

#include <gtest/gtest.h>

namespace lumora::table {
namespace {

TEST(Continuation, ReadsTheNumberOfARow) {
    const std::pair<const char*, std::optional<std::uint64_t>> cases[] = {
        {"12", 12},
        {" 12.) ", 12},
        {"+7", 7},
        {"-7", {}},
        {"1.2", {}},
        {"IV", {}},
        {"12 .", {}},
        {".)", {}},
        {"18446744073709551615", 18446744073709551615u},
        {"18446744073709551616", {}}};
    for (const auto& [text, expected] : cases) {
        const TableCell cells[] = {{.row_idx = 1, .col_idx = 1, .text = "99"}, {.row_idx = 1, .text = text}};
        EXPECT_EQ(parse_first_column_number(cells, 1), expected) << text;
    }
    EXPECT_EQ(parse_first_column_number({}, 0), std::nullopt);
}

TEST(Continuation, HeadersMatchInAnyOrderAndSpacing) {
    const TableCell a{.col_idx = 0, .text = "SỐ  TT"}, b{.col_idx = 1, .text = "Tên"},
        body{.row_idx = 1, .text = "1"};
    TableCell other = a;
    other.text = " Số tt ";
    EXPECT_EQ(collect_header_cells(std::vector{a, b, body}, 1),
              collect_header_cells(std::vector{b, other}, 1));
    other.text = "Số tt.";
    EXPECT_NE(collect_header_cells(std::vector{a, b}, 1), collect_header_cells(std::vector{b, other}, 1));
}

}  // namespace
}  // namespace lumora::table
