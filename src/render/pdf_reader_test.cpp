#include "render/pdf_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "render/pdf_operations.h"
#include "render/test_pdf.h"

namespace lumora {
namespace {

// Left, top, right, bottom of all that is darker than mid grey, as fractions of the picture.
std::array<float, 4> ink_bounds(const RgbImage& image) {
    std::uint32_t x0 = image.width(), y0 = image.height(), x1 = 0, y1 = 0;
    for (std::uint32_t y = 0; y < image.height(); ++y)
        for (std::uint32_t x = 0; x < image.width(); ++x) {
            if (image.row(y)[x * 3] > 127) continue;
            x0 = std::min(x0, x);
            x1 = std::max(x1, x + 1);
            y0 = std::min(y0, y);
            y1 = std::max(y1, y + 1);
        }
    const auto width = static_cast<float>(image.width()), height = static_cast<float>(image.height());
    return {static_cast<float>(x0) / width, static_cast<float>(y0) / height, static_cast<float>(x1) / width,
            static_cast<float>(y1) / height};
}

TEST(PdfReader, DrawsThePageInItsColoursAndSize) {
    const TestPdfFile file(make_test_pdf({{""}, {"1 0 0 rg 0 0 600 900 re f"}}));
    PdfReader& reader = isolated_pdf_reader();
    EXPECT_EQ(reader.count_pdf_pages(file.path), 2u);
    const auto red = reader.render_pdf_page(file.path, 1, 300);
    ASSERT_TRUE(red) << red.error().with_causes();
    EXPECT_EQ(red->width(), 2480u);
    EXPECT_EQ(red->height(), 3508u);
    for (const std::size_t at : {std::size_t{0}, red->bytes().size() - 3}) {
        EXPECT_EQ(red->data()[at], 255);
        EXPECT_EQ(red->data()[at + 1], 0);
        EXPECT_EQ(red->data()[at + 2], 0);
    }
    EXPECT_EQ(reader.render_pdf_page(file.path, 0, 72)->data()[0], 255);
}

TEST(PdfReader, BoxesLieOnTheirWordsHoweverThePageIsTurnedAndCut) {
    // The same text, seen through different windows.
    const std::string text = test_pdf_text("Hoanghe", 130, 420, 24);
    for (const char* boxes : {"/MediaBox [0 0 400 600]", "/MediaBox [-50 300 350 800]",
                              "/MediaBox [0 0 400 600] /CropBox [100 200 350 500]"})
        for (const int turn : {0, 90, 180, 270}) {
            SCOPED_TRACE(fmt::format("{} /Rotate {}", boxes, turn));
            const TestPdfFile file(make_test_pdf({{text, fmt::format("{} /Rotate {}", boxes, turn)}}));
            PdfReader& reader = isolated_pdf_reader();
            const auto spans = reader.extract_pdf_page_text(file.path, 0);
            const auto page = reader.render_pdf_page(file.path, 0, 144);
            ASSERT_TRUE(spans && page);
            ASSERT_EQ(spans->size(), 1u);
            EXPECT_EQ(spans->front().text, "Hoanghe");
            const std::array<float, 4> ink = ink_bounds(*page);
            for (std::size_t i = 0; i < 4; ++i)
                EXPECT_NEAR(spans->front().bounds_norm[i], ink[i], 0.01f) << i;
            EXPECT_EQ(reader.classify_pdf_content(file.path)->kind, PdfContentKind::TextPdf);
        }
}

// So that marks on words beside each other stand in a row, whichever way the page is turned.
TEST(PdfReader, WordsOfARangeAreAsHighAsTheirLine) {
    for (const int turn : {0, 90, 180, 270}) {
        SCOPED_TRACE(turn);
        const TestPdfFile file(make_test_pdf({{test_pdf_text("an Hg", 130, 420, 24),
                                               fmt::format("/MediaBox [0 0 400 600] /Rotate {}", turn)}}));
        const auto words = isolated_pdf_reader().extract_pdf_page_words(file.path, 0).value().at(0);
        const auto high = isolated_pdf_reader().extract_pdf_range_words(file.path, 0, 1).value().at(0);
        ASSERT_EQ(high.size(), 2u);
        const std::size_t along = turn % 180 == 0 ? 0 : 1, across = 1 - along;
        const auto &first = words[0].bounds_norm, &second = words[1].bounds_norm;
        for (std::size_t i = 0; i < 2; ++i) {
            const auto& box = high[i].bounds_norm;
            EXPECT_EQ(box[along], words[i].bounds_norm[along]);
            EXPECT_EQ(box[along + 2], words[i].bounds_norm[along + 2]);
            EXPECT_EQ(box[across], std::min(first[across], second[across]));
            EXPECT_EQ(box[across + 2], std::max(first[across + 2], second[across + 2]));
        }
    }
}

TEST(PdfReader, WordsStayWholeAcrossFontsAndColumnsApart) {
    // A line as word processors write it: in pieces, the second column right after the first.
    const TestPdfFile file(make_test_pdf(
        {{test_pdf_text("Dien tho", 50, 700, 12) + test_pdf_text("ai: 0912 345", 95.4, 700, 12) +
          test_pdf_text("1.250.000", 300, 700, 12) + test_pdf_text("- so TT-", 50, 686, 12) +
          test_pdf_text("BTC", 50, 672, 12)}}));
    PdfReader& reader = isolated_pdf_reader();
    std::vector<std::string> texts;
    const auto spans = reader.extract_pdf_page_text(file.path, 0).value();
    for (const PdfTextSpan& span : spans) texts.push_back(span.text);
    EXPECT_EQ(texts, (std::vector<std::string>{"Dien thoai: 0912 345", "1.250.000", "- so TT-", "BTC"}));

    const auto lines = reader.extract_pdf_page_words(file.path, 0).value();
    ASSERT_EQ(lines.size(), 4u);
    ASSERT_EQ(lines[0].size(), 4u);
    EXPECT_EQ(lines[0][2].text, "0912");
    const auto page = reader.render_pdf_page(file.path, 0, 100).value();
    EXPECT_NEAR(lines[3][0].bounds_norm[3], ink_bounds(page)[3], 0.005f);
    EXPECT_NEAR(lines[1][0].bounds_norm[2], ink_bounds(page)[2], 0.005f);
}

}  // namespace
}  // namespace lumora
