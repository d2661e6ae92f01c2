#include "command/docx_sheets.h"

#include <gtest/gtest.h>

#include <fstream>

#include "render/test_pdf.h"

namespace lumora::command {
namespace {

TEST(DocxSheets, ShrinksWhatWordCannotHold) {
    struct Case {
        PdfPageSize points;
        std::uint32_t width;
        std::uint32_t height;
    };
    for (const auto& c : {Case{{612, 792}, 12240, 15840}, {{2000, 500}, 31680, 7920}, {{5, 5}, 144, 144}}) {
        const auto sheet = docx_sheet(c.points);
        EXPECT_EQ(sheet.width, c.width);
        EXPECT_EQ(sheet.height, c.height);
    }
}

TEST(DocxSheets, KnowsUnitsLargerThanPoints) {
    const TestPdfFile file(make_test_pdf({{""}, {"", "/MediaBox [0 0 421 595] /UserUnit 2"}}));
    std::vector<Page> pages(1);
    pages[0].index = 1;
    EXPECT_EQ(classify_pages_for_docx(isolated_pdf_reader(), file.path, pages).value()[0].height, 23800u);
}

TEST(DocxSheets, TellsScansOnMixedPaper) {
    const TestPdfFile file(make_test_pdf({{test_pdf_text("Some words of text", 72, 700)},
                                          {"", "/MediaBox [0 0 842 595]"},
                                          {test_pdf_text("More words of text", 72, 400)}}));
    std::vector<Page> pages(2);
    pages[1].index = 1;
    const auto sheets = classify_pages_for_docx(isolated_pdf_reader(), file.path, pages).value();
    ASSERT_EQ(sheets.size(), 2u);
    EXPECT_FALSE(sheets[0].scanned);
    EXPECT_TRUE(sheets[1].scanned);
    EXPECT_FALSE(sheets[0].follows_previous);
    EXPECT_TRUE(sheets[1].follows_previous);
    EXPECT_EQ(sheets[1].width, 16840u);

    pages[1].index = 3;
    EXPECT_EQ(classify_pages_for_docx(isolated_pdf_reader(), file.path, pages).error().message,
              "Thiếu khổ giấy nguồn");
}

// Scans of whole books are larger than anything that fits in memory twice. The gap before the
// table of objects takes no room on the disk.
TEST(DocxSheets, KnowsThePaperOfHugeFiles) {
    const std::string pdf =
        make_test_pdf({{"", "/MediaBox [0 0 595 842] /CropBox [0 0 420 595] /Rotate 90"}});
    const std::size_t table = pdf.find("xref\n0"), end = pdf.find("startxref");
    constexpr std::size_t gap = 300'000'000;
    const TestPdfFile file(pdf.substr(0, table));
    std::ofstream(file.path, std::ios::in | std::ios::binary).seekp(static_cast<std::streamoff>(table + gap))
        << pdf.substr(table, end - table) << "startxref\n"
        << table + gap << "\n%%EOF\n";
    const auto sheets = classify_pages_for_docx(isolated_pdf_reader(), file.path, std::vector<Page>(1));
    ASSERT_TRUE(sheets) << sheets.error().with_causes();
    EXPECT_EQ(sheets->at(0).width, 11900u);
    EXPECT_EQ(sheets->at(0).height, 8400u);
}

TEST(DocxSheets, FollowsPagesToTheirOwnFiles) {
    const TestPdfFile a4(make_test_pdf({{""}, {""}}));
    const TestPdfFile wide(make_test_pdf({{"", "/MediaBox [0 0 900 500]"}}));
    const std::vector<PageOrigin> origins = {
        {"b", 0, wide.path}, {"a", 0, a4.path}, {"a", 1, a4.path}, {"c", 0, "x.png"}};
    std::vector<Page> pages(4);
    for (std::uint64_t i = 0; i < pages.size(); ++i) pages[i].index = i;
    const auto sheets = describe_paper(isolated_pdf_reader(), pages, origins);
    ASSERT_EQ(sheets.size(), 4u);
    EXPECT_EQ(sheets[0].width, 18000u);
    EXPECT_EQ(sheets[1].width, 11906u);
    EXPECT_FALSE(sheets[1].follows_previous);
    EXPECT_TRUE(sheets[2].follows_previous);
    EXPECT_FALSE(sheets[3].follows_previous);
    EXPECT_TRUE(
        describe_paper(isolated_pdf_reader(), std::span(pages).last(1), std::span(origins).last(1)).empty());
}

}  // namespace
}  // namespace lumora::command
