#include "export/page_text.h"

#include <gtest/gtest.h>

#include "layout/test_lines.h"

namespace lumora {
namespace {

TEST(PageText, ReadsColumnsOfProseOneAfterTheOther) {
    Page page{.width = 2480, .height = 3508};
    const auto add = [&](std::string text, float x0, float x1, float y) {
        page.lines.push_back(layout::text_line(std::move(text), x0, y, x1));
    };
    std::string expected = "Dòng đầu chạy suốt cả trang giấy, từ lề bên trái sang tới tận lề bên phải|",
                right;
    add("Dòng đầu chạy suốt cả trang giấy, từ lề bên trái sang tới tận lề bên phải", 300, 2200, 900);
    for (int i = 0; i < 8; ++i) {
        const std::string rest = std::to_string(i) + " mười hai dòng chữ thường nối tiếp nhau qua";
        const float y = 1100 + 70 * static_cast<float>(i);
        add("trái " + rest, 300, 1150, y);
        add("phải " + rest, 1330, 2200, y);
        expected += "trái " + rest + "|";
        right += "phải " + rest + "|";
    }
    std::string text;
    for (const TextPart& part : page_text(page)) text += part.line + "|";
    EXPECT_EQ(text, expected + right);
}

TEST(PageText, PutsTablesInTheirPlacesAndPiecesOfALineTogether) {
    Page page{.width = 2480, .height = 3508};
    const auto add = [&](std::string text, float x0, float x1, float y) {
        page.lines.push_back(layout::text_line(std::move(text), x0, y, x1));
    };
    add("Đại diện", 310, 480, 1000);
    add(": Bà Nguyễn Thị Vân", 900, 1400, 1000);
    add("Chức vụ", 310, 490, 1070);
    add(": Giám đốc nhân sự", 900, 1330, 1070);
    add("Tên hàng", 320, 600, 1210);
    add("Số lượng", 1300, 1500, 1210);
    add("Giấy", 320, 500, 1310);
    add("ghi tay", 1300, 1400, 1310);  // not in the table's own text
    add("Hai bên cùng ký tên.", 300, 900, 1600);
    Table table{.id = "t1", .polygon = box_polygon({300, 1200, 2200, 1400}), .rows = 2, .cols = 2};
    const char* const texts[] = {"Tên hàng", "Số lượng", "Giấy", "12"};
    for (std::uint64_t i = 0; i < 4; ++i) {
        const float x = i % 2 ? 1250.0f : 300.0f, y = i < 2 ? 1200.0f : 1300.0f;
        table.cells.push_back({.id = std::to_string(i),
                               .row_idx = i / 2,
                               .col_idx = i % 2,
                               .polygon = box_polygon({x, y, x + 950, y + 100}),
                               .text = texts[i]});
    }
    page.tables = {table};
    std::string text;
    for (const TextPart& part : page_text(page)) text += part.table ? "[table]|" : part.line + "|";
    EXPECT_EQ(
        text,
        "Đại diện : Bà Nguyễn Thị Vân|Chức vụ : Giám đốc nhân sự|[table]|ghi tay|Hai bên cùng ký tên.|");
}

}  // namespace
}  // namespace lumora
