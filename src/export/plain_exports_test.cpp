#include <gtest/gtest.h>
#include <zip.h>

#include "base/test_folder.h"
#include "export/json_export.h"
#include "export/text_export.h"
#include "export/xlsx_export.h"
#include "store/record_json.h"

namespace lumora {
namespace {

namespace fs = std::filesystem;

class PlainExports : public ::testing::Test {
  protected:
    const TestFolder folder;
};

std::string part_of(const fs::path& archive, const char* name) {
    int error = 0;
    const std::unique_ptr<zip_t, decltype(&zip_discard)> zip(zip_open(archive.c_str(), ZIP_RDONLY, &error),
                                                             zip_discard);
    if (!zip) return "no archive";
    zip_stat_t status;
    if (zip_stat(zip.get(), name, 0, &status) != 0) return "no part";
    std::string text(status.size, '\0');
    zip_file_t* file = zip_fopen(zip.get(), name, 0);
    zip_fread(file, text.data(), text.size());
    zip_fclose(file);
    return text;
}

TableCell cell(std::uint64_t row, std::uint64_t column, std::uint64_t row_span, std::uint64_t column_span,
               std::string text) {
    TableCell cell;
    cell.row_idx = row;
    cell.col_idx = column;
    cell.row_span = row_span;
    cell.col_span = column_span;
    cell.text = std::move(text);
    return cell;
}

std::vector<Page> one_page(std::vector<TableCell> cells) {
    std::vector<Page> pages(1);
    pages[0].index = 1;
    pages[0].lines.resize(2);
    pages[0].lines[0].text = "Số: 12";
    pages[0].lines[1].text = "=1+1";
    Table table;
    table.id = "p1-t0";
    table.rows = 1;
    table.cols = 2;
    table.cells = std::move(cells);
    pages[0].tables.push_back(table);
    return pages;
}

TEST_F(PlainExports, PlainTextHasTheFixedLayout) {
    const auto pages = one_page({cell(0, 0, 1, 1, "a"), cell(0, 1, 1, 1, "b")});
    ASSERT_TRUE(export_plain_text(pages, folder / "a.txt"));
    EXPECT_EQ(content_of(folder / "a.txt"),
              "--- TRANG 2 ---\n\nSố: 12\n=1+1\n\n[BẢNG 1 (1x2)]\n  [1:1]: a\n  [1:2]: b\n\n\n");
    ASSERT_TRUE(export_plain_text({}, folder / "a.txt"));
    EXPECT_EQ(content_of(folder / "a.txt"), "");
}

TEST_F(PlainExports, EveryFormatReadsColumnsOfProseOneAfterTheOther) {
    std::vector<Page> pages(1);
    pages[0].width = 2480;
    pages[0].height = 3508;
    const auto add = [&](std::string text, float x0, float x1, float y) {
        Line line;
        line.text = line.auto_text = std::move(text);
        line.polygon = box_polygon({x0, y, x1, y + 50});
        line.score = 0.95f;
        pages[0].lines.push_back(std::move(line));
    };
    const std::string heading = "Dòng đầu chạy suốt cả trang giấy, từ lề bên trái sang tới tận lề bên phải";
    add(heading, 300, 2200, 900);
    std::string left, right;
    for (int i = 0; i < 8; ++i) {
        const std::string rest = std::to_string(i) + " mười hai dòng chữ thường nối tiếp nhau qua";
        const float y = 1100 + 70 * static_cast<float>(i);
        add("trái " + rest, 300, 1150, y);
        add("phải " + rest, 1330, 2200, y);
        left += "trái " + rest + "\n";
        right += "phải " + rest + "\n";
    }
    const std::string expected = heading + "\n" + left + right;

    ASSERT_TRUE(export_plain_text(pages, folder / "a.txt"));
    EXPECT_EQ(content_of(folder / "a.txt"), "--- TRANG 1 ---\n\n" + expected + "\n\n");

    ASSERT_TRUE(export_json({}, pages, folder / "a.json"));
    std::string text;
    const Document document = document_from_json(content_of(folder / "a.json")).value();
    for (const Line& line : document.pages.at(0).lines) text += line.text + "\n";
    EXPECT_EQ(text, expected);

    // The workbook lists its texts in the order of their cells.
    ASSERT_TRUE(export_xlsx(pages, folder / "a.xlsx"));
    const std::string part = part_of(folder / "a.xlsx", "xl/sharedStrings.xml");
    text.clear();
    for (std::size_t at = part.find("<t>"); at != part.npos; at = part.find("<t>", at + 1))
        text += part.substr(at + 3, part.find("</t>", at) - at - 3) + "\n";
    EXPECT_EQ(text, "=== TRANG 1 ===\n" + expected);
}

TEST_F(PlainExports, JsonHoldsThePagesGiven) {
    Document document;
    document.page_count = 9;
    const auto pages = one_page({});
    ASSERT_TRUE(export_json(document, pages, folder / "a.json"));
    document.pages = pages;
    EXPECT_EQ(content_of(folder / "a.json"), to_json(document, JsonStyle::Indented));
}

TEST_F(PlainExports, WorkbookStaysReadableForPoorTables) {
    std::string long_text;
    for (int i = 0; i < 40'000; ++i) long_text += "ệ";
    const auto pages =
        one_page({cell(0, 0, 0, 2, "đầu \x01\xff"), cell(1, 0, 2, 2, "chồng"), cell(2, 1, 1, 1, "lấn"),
                  cell(2, 1, 1, 1, "trùng"), cell(5, 0, ~0ull, 1, long_text), cell(6, 1, 1, 1, ""),
                  cell(~0ull, 0, 1, 1, "ngoài")});
    const fs::path file = folder / "a.xlsx";
    ASSERT_TRUE(export_xlsx(pages, file));
    const std::string sheet = part_of(file, "xl/worksheets/sheet2.xml");
    EXPECT_NE(sheet.find("<mergeCells count=\"2\"><mergeCell ref=\"A1:B1\"/><mergeCell ref=\"A6:A7\"/>"),
              std::string::npos)
        << sheet;
    const std::string texts = part_of(file, "xl/sharedStrings.xml");
    EXPECT_NE(texts.find(">đầu \uFFFD<"), std::string::npos);
    EXPECT_NE(texts.find(">lấn\ntrùng<"), std::string::npos);
    EXPECT_NE(texts.find(">=1+1<"), std::string::npos);
    EXPECT_NE(part_of(file, "xl/workbook.xml").find("\"Trang 2-Bảng 1\""), std::string::npos);
}

TEST_F(PlainExports, CancelledExportsHearOfItAtEachPageAndWriteNothing) {
    const std::vector<Page> pages(3);
    const auto cancel_at = [&](std::size_t last) {
        return [last](std::size_t done) -> Result<> {
            if (done == last) return fail("cancelled");
            return {};
        };
    };
    for (std::size_t last = 0; last <= pages.size(); ++last) {
        EXPECT_FALSE(export_plain_text(pages, folder / "c", cancel_at(last)));
        EXPECT_FALSE(export_json({}, pages, folder / "c", cancel_at(last)));
        EXPECT_FALSE(export_xlsx(pages, folder / "c", cancel_at(last)));
        EXPECT_TRUE(fs::is_empty((folder / "c").parent_path()));
    }
}

TEST_F(PlainExports, FailedExportKeepsTheOldFile) {
    const auto missing = export_xlsx({}, folder / "none" / "a.xlsx");
    ASSERT_FALSE(missing);
    EXPECT_TRUE(missing.error().message.starts_with("Lỗi khi lưu file Excel " + folder.path().string()))
        << missing.error().message;
    const std::vector<Page> endless(600'000);
    std::ofstream(folder / "a.xlsx") << "cũ";
    EXPECT_FALSE(export_xlsx(endless, folder / "a.xlsx"));  // more rows than a sheet has
    EXPECT_EQ(content_of(folder / "a.xlsx"), "cũ");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path()), {}), 1);
}

}  // namespace
}  // namespace lumora
