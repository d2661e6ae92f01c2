#include "command/docx_sheets.h"

#include <gtest/gtest.h>

#include "render/test_pdf.h"

namespace lumora::command {
namespace {

TEST(DocxSheets, ShrinksWhatWordCannotHold) {
    struct Case {
        pdf_ops::PdfPageSize points;
        std::uint32_t width;
        std::uint32_t height;
    };
    for (const auto& c : {Case{{612, 792}, 12240, 15840}, {{2000, 500}, 31680, 7920}, {{5, 5}, 144, 144}}) {
        const auto sheet = docx_sheet(c.points);
        EXPECT_EQ(sheet.width, c.width);
        EXPECT_EQ(sheet.height, c.height);
    }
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
