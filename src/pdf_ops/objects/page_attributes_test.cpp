#include "pdf_ops/objects/page_attributes.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

namespace lumora::pdf_ops {
namespace {

QPDFObjectHandle page_with(const std::string& entries, const std::string& tree = "") {
    return QPDFObjectHandle::parse("<< " + entries + " /Parent << " + tree + " >> >>");
}

TEST(PageAttributes, GiveThePageAsShown) {
    struct Case {
        const char* page;
        const char* tree;
        std::pair<double, double> size;  // in points
    };
    for (const auto& c : {Case{"/MediaBox [0 0 595 842]", "", {595, 842}},
                          {"/CropBox [0 0 595 842] /MediaBox [0 0 900 900] /Rotate 90", "", {842, 595}},
                          {"/CropBox [0 0 595 842] /MediaBox [0 0 100 90]", "", {100, 90}},
                          {"/Rotate -90", "/MediaBox [0 0 200 100]", {100, 200}},
                          {"/Rotate 45", "/MediaBox [0 0 200 100]", {200, 100}},
                          {"/UserUnit 2", "/MediaBox [10 10 110 60]", {200, 100}},
                          {"/UserUnit -2", "/MediaBox [10 10 110 60]", {100, 50}},
                          {"/MediaBox [200 100 0 0]", "", {200, 100}}}) {
        SCOPED_TRACE(c.page);
        const QPDFObjectHandle page = page_with(c.page, c.tree);
        const auto box = read_visible_box(page);
        ASSERT_TRUE(box) << box.error().with_causes();
        const double unit = read_user_unit(page);
        std::pair size{box->width() * unit, box->height() * unit};
        if (read_page_rotation(find_inherited_page_attribute(page, "/Rotate")) % 180 == 90)
            std::swap(size.first, size.second);
        EXPECT_EQ(size, c.size);
    }
}

TEST(PageAttributes, NameWhatIsWrong) {
    struct Case {
        const char* page;
        const char* message;
    };
    for (const auto& c : {Case{"", "Trang PDF không có kích thước"},
                          {"/MediaBox [0 0 842]", "Hộp trang PDF phải có đúng 4 phần tử"},
                          {"/MediaBox [0 0 (a) 842]", "Giá trị tọa độ PDF không phải kiểu số"},
                          {"/MediaBox 5", "Hộp trang PDF không phải mảng 4 phần tử"}}) {
        SCOPED_TRACE(c.page);
        const auto box = read_visible_box(page_with(c.page));
        ASSERT_FALSE(box);
        EXPECT_EQ(box.error().message, c.message);
    }
}

}  // namespace
}  // namespace lumora::pdf_ops
