#include "pdf_ops/output/output_pdf.h"

#include <gtest/gtest.h>

#include "pdf_ops/joining/content_scan.h"
#include "pdf_ops/output/test_output.h"
#include "store/image_file.h"

namespace lumora::pdf_ops {
namespace {

void expect_box(const PdfBox& found, const PdfBox& expected) {
    EXPECT_NEAR(found.x0, expected.x0, 0.01);
    EXPECT_NEAR(found.y0, expected.y0, 0.01);
    EXPECT_NEAR(found.x1, expected.x1, 0.01);
    EXPECT_NEAR(found.y1, expected.y1, 0.01);
}

TEST(OutputPdf, CropsTurnsAndFitsPages) {
    struct Case {
        const char* name;
        const char* attributes;
        std::optional<SourceRect> crop;
        std::uint8_t turns;
        PageFitMode fit;
        PdfBox box;
        int rotation;
    };
    using enum PageFitMode;
    const SourceRect left_half{0, 0, 0.5f, 1};
    const PdfBox upright{0, 0, 595.28, 841.89}, lying{0, 0, 841.89, 595.28};
    for (const auto& c : {
             Case{"as it was", "/MediaBox [0 0 600 800]", {}, 0, KeepOriginal, {0, 0, 600, 800}, 0},
             {"turned back", "/MediaBox [0 0 600 800] /Rotate -90", {}, 1, KeepOriginal, {0, 0, 600, 800}, 0},
             {"cropped",
              "/MediaBox [0 0 600 800]",
              SourceRect{0.1f, 0.1f, 0.9f, 0.9f},
              0,
              KeepOriginal,
              {60, 80, 540, 720},
              0},
             // The crop was made on the page as shown.
             {"90", "/MediaBox [0 0 600 800] /Rotate 90", left_half, 0, KeepOriginal, {0, 0, 600, 400}, 90},
             {"180",
              "/MediaBox [10 0 610 800] /Rotate 180",
              left_half,
              0,
              KeepOriginal,
              {310, 0, 610, 800},
              180},
             {"270",
              "/MediaBox [0 0 600 800] /Rotate 270",
              left_half,
              0,
              KeepOriginal,
              {0, 400, 600, 800},
              270},
             {"all but square", "/MediaBox [0 0 600 590]", {}, 0, FitA4Auto, upright, 0},
             {"landscape", "/MediaBox [0 0 842 595]", {}, 0, FitA4Auto, lying, 0},
             {"lying page upright", "/MediaBox [0 0 595 842] /Rotate 90", {}, 0, FitA4Portrait, lying, 90},
         }) {
        SCOPED_TRACE(c.name);
        const TestPdfFile file(make_test_pdf({{"", c.attributes}}));
        PageSlot slot = pdf_page(file.path);
        slot.crop = c.crop;
        slot.rotation = c.turns;
        slot.fit_mode = c.fit;
        OpenPdf output = written({slot});
        expect_box(output.media_box(0), c.box);
        EXPECT_EQ(output.page(0).getKey("/Rotate").getIntValue(), c.rotation);
    }
}

TEST(OutputPdf, WhatAPageLeavesOpenEndsWithIt) {
    ContentUse use;
    scan_content("q q Q Q Q (Q \\) Q) /Im#31 Do % Q\n BI /W 1 ID \x01 EI\x02 EI q q", use);
    EXPECT_EQ(use.open_saves, 1);
    EXPECT_EQ(use.extra_restores, 1);
    EXPECT_TRUE(use.names.contains("/Im1"));

    const TestPdfFile file(make_test_pdf({{"Q q q 2 0 0 2 0 0 cm"}}));
    PageSlot slot = pdf_page(file.path);
    slot.fit_mode = PageFitMode::FitA4Portrait;
    ContentUse whole;
    scan_content(written({slot}).content(0), whole);
    EXPECT_EQ(whole.open_saves, 0);
    EXPECT_EQ(whole.extra_restores, 0);
}

TEST(OutputPdf, PicturesKeepTheirPackingAndTheirResolution) {
    const TestFolder folder;
    const auto page_of = [&](const std::string& name, const std::string& bytes) {
        EXPECT_TRUE(write_file_atomic(folder / name, bytes, Durability::Cached));
        return PageSlot{.source = {folder / name, 0, false}};
    };
    const RgbImage scan = std::move(*RgbImage::create(1240, 1754));
    const RgbImage small = std::move(*RgbImage::create(50, 50));
    const std::string jpeg = *encode_jpeg(scan, 80);
    OpenPdf output = written({page_of("a.png", *encode_png(scan)), page_of("b.png", *encode_png(scan, 300)),
                              page_of("c.jpg", jpeg), page_of("d.png", *encode_png(small))});
    expect_box(output.media_box(0), {0, 0, 595.2, 841.92});  // 150 dpi when it names none
    expect_box(output.media_box(1), {0, 0, 297.6, 420.96});
    expect_box(output.media_box(3), {0, 0, 72, 72});
    const auto data =
        output.page(2).getKey("/Resources").getKey("/XObject").getKey("/Im0").getRawStreamData();
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(data->getBuffer()), data->getSize()), jpeg);
}

// Without it the colours of many cameras look pale.
TEST(OutputPdf, PicturesKeepTheirColorProfile) {
    std::string profile(200, '\0');
    profile[3] = static_cast<char>(profile.size());
    profile.replace(16, 4, "RGB ").replace(36, 4, "acsp");
    const std::string jpeg = *encode_jpeg(*RgbImage::create(100, 100), 80);
    const std::string part = std::string("ICC_PROFILE\0\1\1", 14) + profile;
    const auto with_profile = [&](std::string_view of_part) {
        return jpeg.substr(0, 2) + "\xFF\xE2" + '\0' + static_cast<char>(of_part.size() + 2) +
               std::string(of_part) + jpeg.substr(2);
    };
    const TestFolder folder;
    ASSERT_TRUE(write_file_atomic(folder / "a.jpg", with_profile(part), Durability::Cached));
    ASSERT_TRUE(write_file_atomic(folder / "b.jpg", with_profile(part.substr(0, 150)), Durability::Cached));
    const PageSlot whole{.source = {folder / "a.jpg", 0, false}},
        damaged{.source = {folder / "b.jpg", 0, false}};
    PageSlot cropped = whole;
    cropped.crop = SourceRect{0, 0, 0.5f, 0.5f};
    OpenPdf output = written({whole, cropped, damaged});
    const auto colors = [&](std::size_t page) {
        return output.page(page)
            .getKey("/Resources")
            .getKey("/XObject")
            .getKey("/Im0")
            .getDict()
            .getKey("/ColorSpace");
    };
    ASSERT_TRUE(colors(0).isArray());
    EXPECT_EQ(OpenPdf::data_of(colors(0).getArrayItem(1)), profile);
    EXPECT_TRUE(colors(1).isArray() && colors(1).getArrayItem(1).isSameObjectAs(colors(0).getArrayItem(1)));
    EXPECT_TRUE(colors(2).isNameAndEquals("/DeviceRGB"));
}

TEST(OutputPdf, NamesWhatIsWrong) {
    const TestPdfFile file(make_test_pdf({{""}}));
    const TestPdfFile no_pdf("nothing");
    const auto message = [](const std::vector<PageSlot>& slots) {
        const auto result = build_output_pdf(slots);
        return result ? std::string() : result.error().message;
    };
    EXPECT_EQ(message({}), "Không có trang nào để xuất PDF");
    EXPECT_EQ(message(std::vector<PageSlot>(5001)), "Số trang vượt giới hạn tối đa (5000 trang)");
    EXPECT_EQ(message({pdf_page(file.path, 1)}), "Không tìm thấy trang 2 trong " + file.path.string());
    EXPECT_EQ(message({pdf_page(no_pdf.path)}), "Không thể nạp cấu trúc PDF: " + no_pdf.path.string());
    EXPECT_EQ(message({PageSlot{.source = {no_pdf.path, 0, false}}}),
              "Không thể đọc ảnh đầu vào: " + no_pdf.path.string());
}

// A page tree so deep that whoever walks it runs out of stack.
TEST(OutputPdf, AHostileFileEndsNothingButItsOwnJob) {
    constexpr int depth = 100'000;
    std::vector<std::string> objects = {"<< /Type /Catalog /Pages 2 0 R >>"};
    for (int i = 0; i < depth; ++i)
        objects.push_back(fmt::format("<< /Type /Pages /Count 1 /Kids [{} 0 R] >>", i + 3));
    objects.emplace_back("<< /Type /Page /MediaBox [0 0 9 9] >>");
    const TestPdfFile file(assemble_test_pdf(objects));
    const TestFolder folder;
    EXPECT_FALSE(export_pdf_to_file({pdf_page(file.path)}, {}, folder / "out.pdf"));
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

}  // namespace
}  // namespace lumora::pdf_ops
