/*
 * Builds small pages from lines stored row by row and compares the order in which they are read.
 * The two sides of a letter must come out one after the other, while the rows of a form must stay
 * as they were. In a table with two languages side by side, each cell must be read whole.
 */
#include "document/reading_order.h"

#include <gtest/gtest.h>

#include "layout/model/test_lines.h"

namespace lumora::document {
namespace {

TEST(ReadingOrder, ReadsEachSideOfALetterWhole) {
    struct Place {
        const char* text;
        float x0, x1, y;
    };
    // As recognition stores them: row by row.
    const Place letter[] = {
        {"BỘ TÀI CHÍNH", 450, 850, 300},
        {"CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM", 1150, 2150, 300},
        {"CỤC THUẾ", 520, 780, 370},
        {"Độc lập - Tự do - Hạnh phúc", 1300, 2000, 370},
        {"Số: 12/CT-HC", 500, 800, 470},
        {"Hà Nội, ngày 5 tháng 3 năm 2024", 1300, 2050, 470},
        {"Kính gửi: Chi cục Thuế các quận", 800, 1700, 650},
        {"Cục Thuế đề nghị các Chi cục gửi báo cáo thu ngân sách trong quý này trước ngày", 400, 2200, 800},
        {"20 tháng 3 để tổng hợp chung cho toàn ngành, kèm theo bảng kê của từng đội thuế", 300, 2200, 870},
        {"và biên bản đối chiếu với kho bạc.", 300, 1100, 940},
        {"Nơi nhận:", 300, 520, 1150},
        {"KT. CỤC TRƯỞNG", 1500, 2000, 1150},
        {"- Như trên;", 300, 530, 1220},
        {"PHÓ CỤC TRƯỞNG", 1490, 2010, 1220},
        {"- Lưu: VT, HC.", 300, 600, 1290},
        {"Trần Văn An", 1580, 1920, 1600},
    };
    std::vector<Line> lines;
    // text_line() takes y before x1, unlike the order of the fields in Place.
    for (const Place& place : letter)
        lines.push_back(layout::text_line(place.text, place.x0, place.y, place.x1));
    const Page page = layout::page_of(std::move(lines));

    std::vector<std::string_view> read;
    for (const Line* line : lines_in_reading_order(page)) read.push_back(line->text);
    std::vector<std::string_view> expected;
    // Indices into `letter`: 0, 2, 4 are the left side of the head and 1, 3, 5 the right; 6 to 9
    // run across the page; 10, 12, 14 are the recipients and 11, 13, 15 the signature.
    for (const std::size_t i : {0, 2, 4, 1, 3, 5, 6, 7, 8, 9, 10, 12, 14, 11, 13, 15})
        expected.emplace_back(letter[i].text);
    EXPECT_EQ(read, expected);
}

TEST(ReadingOrder, ReadsRowsOfAFormAcross) {
    std::vector<Line> lines;
    float y = 1000;
    for (const char* text : {"Họ tên: Lê Văn Bình", "Giới tính: Nam", "Ngày sinh: 05/03/1990",
                             "Dân tộc: Kinh", "Số điện thoại: 0900 000 111", "Quốc tịch: Việt Nam"}) {
        const bool left = lines.size() % 2 == 0;
        lines.push_back(layout::text_line(text, left ? 300 : 1500, y, left ? 1000 : 2000));
        // Only an entry on the right ends a row, so the two of a pair share one height: 1000,
        // 1080, then 1160.
        if (!left) y += 80;
    }
    const Page page = layout::page_of(std::move(lines));
    std::size_t place = 0;
    // Compares addresses: the lines returned have to be the page's own, in the order stored.
    for (const Line* line : lines_in_reading_order(page)) EXPECT_EQ(line, &page.lines[place++]);
}

TEST(ReadingOrder, ReadsEachCellWhole) {
    const char* const texts[] = {"Điều 1. Bên A giao hàng", "Article 1. Party A delivers", "trong ba ngày.",
                                 "within three days."};
    std::vector<Line> lines;
    for (const char* text : texts) {
        const float x = lines.size() % 2 == 0 ? 300 : 1300, y = lines.size() < 2 ? 1000 : 1060;
        lines.push_back(layout::text_line(text, x, y, x + 700));
    }
    Page page = layout::page_of(std::move(lines));
    page.tables.emplace_back();
    // The cells meet at 1250, and the lines have their centres at 650 and 1650, one column in each
    // cell; so 0, 1, 2, 3 is read as 0, 2, 1, 3.
    for (const float x : {250.0f, 1250.0f})
        page.tables[0].cells.push_back({.polygon = box_polygon({x, 950, x + 1000, 1110})});
    std::vector<std::string_view> read;
    for (const Line* line : lines_in_reading_order(page)) read.push_back(line->text);
    EXPECT_EQ(read, (std::vector<std::string_view>{texts[0], texts[2], texts[1], texts[3]}));
}

}  // namespace
}  // namespace lumora::document
