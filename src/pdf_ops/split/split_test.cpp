#include <gtest/gtest.h>

#include "pdf_ops/split/output_names.h"
#include "pdf_ops/split/split_pdf.h"
#include "pdf_ops/split/split_plan.h"
#include "render/test_pdf.h"

namespace lumora::pdf_ops {
namespace {

using Parts = std::vector<PageRange>;

std::vector<bool> flags(std::string_view text) {
    std::vector<bool> result;
    for (const char c : text) result.push_back(c == '1');
    return result;
}

TEST(SplitPlan, CutsAtPointsAndBlankRuns) {
    const Parts blank{{2, 4}, {7, 8}};
    EXPECT_EQ(*validate_split_points(10, {}, false), (Parts{{0, 10}}));
    EXPECT_EQ(*validate_split_points(10, blank, false), (Parts{{0, 2}, {4, 7}, {8, 10}}));
    EXPECT_EQ(*validate_split_points(10, blank, true), (Parts{{0, 4}, {4, 8}, {8, 10}}));
    for (const Parts& wrong : {Parts{{4, 4}, {4, 4}}, Parts{{0, 0}}, Parts{{10, 10}}})
        EXPECT_FALSE(validate_split_points(10, wrong, false));
    EXPECT_EQ(find_blank_separator_runs(flags("11001011"), 1), (Parts{{4, 5}}));
    EXPECT_EQ(find_blank_separator_runs(flags("11001011"), 2), Parts());
    EXPECT_EQ(split_at_blank_pages(flags("0010110"), true), (Parts{{0, 2}, {3, 4}, {6, 7}}));
    EXPECT_EQ(split_at_blank_pages(flags("0010110"), false), (Parts{{0, 2}, {2, 4}, {4, 5}, {5, 7}}));
}

TEST(SplitPlan, ReadsPageListsAsPeopleWriteThem) {
    EXPECT_EQ(*parse_split_page_ranges("1-3, 5,3,", 10), (std::set<std::size_t>{0, 1, 2, 4}));
    const auto message = [](std::string_view text) {
        return parse_split_page_ranges(text, 10).error().message;
    };
    EXPECT_EQ(message("0"), "Số trang không hợp lệ `0` (tài liệu có 10 trang)");
    EXPECT_EQ(message("5-3"), "Dải trang không hợp lệ `5-3` (tài liệu có 10 trang)");
    EXPECT_EQ(message("2-x"), "Dải trang không hợp lệ `2-x` (tài liệu có 10 trang)");
    EXPECT_EQ(message("99999999999999999999"),
              "Số trang không hợp lệ `99999999999999999999` (tài liệu có 10 trang)");
    EXPECT_EQ(message(",,"), "Danh sách trang cần tách đang trống");
}

TEST(OutputNames, AreAcceptedEverywhere) {
    EXPECT_EQ(sanitize_output_stem("  ..báo cáo: Q1?..  "), "báo cáo_ Q1_");
    EXPECT_EQ(sanitize_output_stem("..."), "document");
    EXPECT_EQ(format_split_part_name("Hợp đồng", 0), "Hợp đồng (1).pdf");
    EXPECT_EQ(format_split_folder_name("/docs", "a/b"), "/docs/a_b file cut");
    std::string long_name;
    for (int i = 0; i < 100; ++i) long_name += "ệ";
    EXPECT_LE(format_split_part_name(long_name, 11).size(), 255u);
    EXPECT_TRUE(format_split_part_name(long_name, 11).ends_with("ệ (12).pdf"));

    const auto check = [](const std::vector<std::string>& rows, const std::set<std::string>& existing = {}) {
        const auto names = validate_split_rows(rows, existing);
        return names ? names->back() : names.error().message;
    };
    EXPECT_EQ(check({"  x.PDF"}), "x.pdf");
    EXPECT_EQ(check({"console"}), "console.pdf");
    for (const char* wrong : {"con", "con.backup", "Com1", "LPT²", "a ", "x.pdf ", "", "a/b"})
        EXPECT_EQ(check({wrong}), "Tên tệp dòng 1 không hợp lệ.") << wrong;
    EXPECT_EQ(check({"a", "A.PDF"}), "Tên tệp bị trùng ở dòng 2: A.pdf.");
    EXPECT_EQ(check({"Đơn"}, {"đơn.pdf"}), "Đã có tệp Đơn.pdf trong thư mục lưu.");
    EXPECT_EQ(check({long_name}), "Tên tệp dòng 1 quá dài.");
}

TEST(OutputNames, ACopyNeverTakesTheNameOfAFile) {
    const TestFolder folder;
    EXPECT_EQ(build_default_save_name({}), "tai_lieu_orvi_sua.pdf");
    EXPECT_EQ(build_default_save_name(folder / "a.pdf"), folder / "a_sua.pdf");
    EXPECT_EQ(build_default_save_name(folder / "a_sua.pdf"), folder / "a_sua_2.pdf");
    ASSERT_TRUE(write_file_atomic(folder / "a_sua.pdf", "x"));
    EXPECT_EQ(build_default_save_name(folder / "a.pdf"), folder / "a_sua_2.pdf");
}

TEST(SplitPdf, WritesAllPartsOrNone) {
    const TestPdfFile file(make_test_pdf(std::vector<TestPdfPage>(7)));
    const auto slots = new_pdf_document(1, file.path, 7).slots;
    const TestFolder folder;
    const auto split = [&](const std::string& blank) {
        return split_pdf_by_blank_separators(slots, flags(blank), true, folder / "out", "a:b");
    };
    const auto parts = split("0010110");
    ASSERT_TRUE(parts) << parts.error().with_causes();
    ASSERT_EQ(parts->size(), 3u);
    EXPECT_EQ(parts->at(0).path, folder / "out" / "a_b_01.pdf");
    EXPECT_EQ(parts->at(0).last_page, 2u);
    EXPECT_EQ(*isolated_pdf_reader().count_pdf_pages(parts->at(0).path), 2u);
    EXPECT_EQ(parts->at(2).first_page, 7u);

    std::filesystem::remove(parts->at(0).path);
    EXPECT_EQ(split("0010110").error().message, "File " + (folder / "out" / "a_b_02.pdf").string() +
                                                    " đã tồn tại. Hãy chọn thư mục đích khác.");
    const auto files = std::filesystem::directory_iterator(folder / "out");
    EXPECT_EQ(std::distance(begin(files), end(files)), 2);
    EXPECT_FALSE(split("1111111"));
    EXPECT_FALSE(split("0"));
}

TEST(SplitPdf, ExtractsPagesThatExist) {
    const TestPdfFile file(make_test_pdf(std::vector<TestPdfPage>(10)));
    const auto slots = new_pdf_document(1, file.path, 10).slots;
    const TestFolder folder;
    EXPECT_EQ(extract_selected_pages_pdf(slots, {7, 20}, folder / "new" / "x.pdf")->pages, 1u);
    EXPECT_EQ(extract_selected_pages_pdf(slots, {20}, folder / "y.pdf").error().message,
              "Chưa chọn trang nào để tách");
    std::filesystem::create_symlink(folder / "new" / "x.pdf", folder / "link.pdf");
    EXPECT_FALSE(extract_selected_pages_pdf(slots, {1}, folder / "link.pdf"));
}

}  // namespace
}  // namespace lumora::pdf_ops
