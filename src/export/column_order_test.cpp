#include "export/column_order.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

TEST(ColumnOrder, ReadsColumnsOfProseOneAfterTheOther) {
    Page page;
    page.width = 2480;
    page.height = 3508;
    const auto add = [&](std::string text, float x0, float x1, float y) {
        Line line;
        line.text = line.auto_text = std::move(text);
        line.polygon = box_polygon({x0, y, x1, y + 50});
        line.score = 0.95f;
        page.lines.push_back(std::move(line));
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
    for (const Line* line : lines_by_columns(page)) text += line->text + "|";
    EXPECT_EQ(text, expected + right);
}

}  // namespace
}  // namespace lumora
