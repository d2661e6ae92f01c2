#include "pdf_ops/objects/page_size.h"

#include <gtest/gtest.h>

#include <string>

namespace lumora::pdf_ops {
namespace {

// A PDF of one page. The reader finds its objects without a table of their places.
std::string pdf_with_page(const std::string& page, const std::string& tree = "") {
    return "%PDF-1.5\n1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj\n"
           "2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1 " +
           tree + ">> endobj\n3 0 obj <</Type /Page /Parent 2 0 R " + page +
           ">> endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n";
}

TEST(PdfPageSize, MeasuresThePageAsShown) {
    struct Case {
        const char* page;
        const char* tree;
        PdfPageSize size;
    };
    for (const auto& c : {Case{"/MediaBox [0 0 595 842]", "", {595, 842}},
                          {"/CropBox [0 0 595 842] /MediaBox [0 0 9 9] /Rotate 90", "", {842, 595}},
                          {"/Rotate -90", "/MediaBox [0 0 200 100]", {100, 200}},
                          {"/Rotate 45", "/MediaBox [0 0 200 100]", {200, 100}},
                          {"/UserUnit 2", "/MediaBox [10 10 110 60]", {200, 100}},
                          {"/UserUnit -2", "/MediaBox [10 10 110 60]", {100, 50}},
                          {"/MediaBox [200 100 0 0]", "", {200, 100}}}) {
        const auto sizes = collect_pdf_pages(pdf_with_page(c.page, c.tree));
        ASSERT_TRUE(sizes) << sizes.error().with_causes();
        ASSERT_EQ(sizes->size(), 1u);
        EXPECT_EQ(sizes->front(), c.size) << c.page;
    }
}

TEST(PdfPageSize, NamesWhatIsWrong) {
    struct Case {
        const char* page;
        const char* message;
    };
    for (const auto& c : {Case{"/MediaBox [0 0 0 842]", "Kích thước trang PDF không hợp lệ"},
                          {"/MediaBox [0 0 842]", "Hộp trang PDF phải có đúng 4 phần tử"},
                          {"/MediaBox [0 0 (a) 842]", "Giá trị tọa độ PDF không phải kiểu số"},
                          {"/MediaBox 5", "Hộp trang PDF không phải mảng 4 phần tử"}})
        EXPECT_EQ(collect_pdf_pages(pdf_with_page(c.page)).error().message, c.message);
    EXPECT_FALSE(collect_pdf_pages("no PDF"));
}

}  // namespace
}  // namespace lumora::pdf_ops
