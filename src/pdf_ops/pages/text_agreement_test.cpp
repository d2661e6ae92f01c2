/*
 * Runs text_says_all on small drawn pages and is_misread on plain strings. DrawnPage keeps a list
 * of text lines beside a white picture: write adds to both, so that they agree, while fill
 * blackens pixels and leaves the text alone. Each case starts from the same two lines of prose,
 * changes the page and compares the verdict. The second test needs no picture, since is_misread
 * weighs one text against another.
 */
#include "pdf_ops/pages/text_agreement.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace lumora::pdf_ops {
namespace {

struct DrawnPage {
    std::vector<OcrDetectionLine> text;
    RgbImage picture = RgbImage::create(800, 1000).value();

    DrawnPage() { std::ranges::fill(picture.bytes(), std::uint8_t{255}); }

    // The right and lower ends are exclusive. The place must lie within the 800 x 1000 pixels,
    // because nothing is clipped here.
    void fill(Box place) {
        for (auto y = static_cast<std::uint32_t>(place.y0); y < static_cast<std::uint32_t>(place.y1); ++y)
            for (auto x = static_cast<std::uint32_t>(place.x0); x < static_cast<std::uint32_t>(place.x1); ++x)
                picture.row(y)[3 * x] = picture.row(y)[3 * x + 1] = picture.row(y)[3 * x + 2] = 0;
    }

    // Every letter is a block of 5 x 10 pixels.
    void write(const std::string& line, float x, float y) {
        OcrDetectionLine item{.text = line};
        for (const auto word : split_words(line)) {
            // A character takes 7 pixels, 5 of ink and 2 of gap, so a word of four from x = 50
            // ends at 78. The drawing loop leaves x at that end, and the step after it makes the
            // space.
            const float end = x + 7 * static_cast<float>(count_characters(word));
            item.words.push_back({std::string(word), {x / 800, y / 1000, end / 800, (y + 10) / 1000}});
            for (; x < end; x += 7) fill({x, y, x + 5, y + 10});
            x += 7;
        }
        text.push_back(std::move(item));
    }
};

TEST(TextAgreement, TellsWhenAPageNeedsNoReading) {
    const std::string prose = "Đề nghị các đơn vị gửi báo cáo kết quả về Văn phòng trước ngày 05/03/2024";
    struct Case {
        const char* name;
        std::function<void(DrawnPage&)> change;
        bool agrees;
    };
    const Case cases[] = {
        {"plain text", [](DrawnPage&) {}, true},
        {"rules of a table",
         [](DrawnPage& page) {
             page.fill({40, 300, 700, 302});
         },
         true},
        {"letters drawn as curves",
         [](DrawnPage& page) {
             // A mark about as large as a letter, with no text to account for it.
             page.fill({100, 300, 109, 310});
         },
         false},
        {"signs for letters", [](DrawnPage& page) { page.write("H• v• t‘n: Nguy’n V“n An", 50, 300); },
         false},
        {"letters of an older encoding",
         [](DrawnPage& page) { page.write("Hoï vaø teân: Nguyeãn Vaên An", 50, 300); }, false},
        {"a letter that stands elsewhere in the text",
         [](DrawnPage& page) {
             // The word ends at 78, so the pieces at 79 and 86 continue it without a space: the
             // picture shows one word where the text has three separate lines.
             page.write("Nguy", 50, 300);
             page.write("ễ", 79, 300);
             page.write("n", 86, 300);
         },
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page;
        page.write(prose, 50, 100);
        page.write(prose, 50, 120);
        c.change(page);
        EXPECT_EQ(text_says_all(page.text, page.picture), c.agrees);
    }
    EXPECT_FALSE(text_says_all({}, DrawnPage().picture)) << "nothing that could be judged";
}

TEST(TextAgreement, TellsWhatAScannerMisread) {
    const auto text_of = [](const std::string& line) {
        return std::vector<OcrDetectionLine>{{.text = line}, {.text = line}};
    };
    const auto reading =
        text_of("Căn cứ Luật Tổ chức chính quyền địa phương, Chủ tịch Ủy ban nhân dân tỉnh quyết định");
    const auto misread =
        text_of("Cdn cri Luqt Tij chric chinh quyin dia phuong, cHU TICH Uv SAN NHAN tinh quy6t dinh");
    // Legible Vietnamese that differs from the reading: disagreement alone must not count as
    // misreading.
    const auto hidden =
        text_of("Người lao động cam kết không tiết lộ mức lương của mình với bất kỳ đồng nghiệp nào khác");
    EXPECT_TRUE(is_misread(misread, reading));
    EXPECT_FALSE(is_misread(reading, reading));
    EXPECT_FALSE(is_misread(hidden, reading)) << "text that no picture shows";
}

}  // namespace
}  // namespace lumora::pdf_ops
