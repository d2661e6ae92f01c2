#include "ocr/reading/sense.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace lumora::ocr {
namespace {

// Letters of clear ink; "é/ẻ" is one that was read as é and may be ẻ.
std::vector<Letter> read_as(std::string_view text, float chance) {
    std::vector<Letter> letters;
    const std::u32string all = to_utf32(text);
    for (std::size_t i = 0; i < all.size(); ++i) {
        const bool open = i + 2 < all.size() && all[i + 1] == U'/' && all[i + 2] > 127;
        letters.push_back({all[i], 0, open ? 1 - chance : 1.0f, {}});
        if (open) letters.back().forms.push_back({all[i += 2], chance});
    }
    return letters;
}

TEST(Sense, LetsNeighboursDecideWhatInkLeavesOpen) {
    struct Case {
        const char* read;
        float chance;  // of the other mark
        const char* expected;
    };
    const Case cases[] = {
        {"địa điế/ểm", 0.01f, "địa điểm"},
        {"KT. CHÚ/Ủ TỊCH", 0.001f, "KT. CHỦ TỊCH"},
        {"thẩm quyể/ền giải quyết", 0.1f, "thẩm quyền giải quyết"},
        {"chú/ủ ý", 0.3f, "chú ý"},
        {"bà Nguyễn Thị Diế/ễm", 1e-5f, "bà Nguyễn Thị Diếm"},  // clear ink tells names
        {"Phan Chu Tri/ình", 0.001f, "Phan Chu Trinh"},
        {"Ông Trần Khắc Ha/ành", 0.003f, "Ông Trần Khắc Hanh"},
        {"Độc lâ/ập", 0.0002f, "Độc lập"},  // its dot is lost in the line below
        {"nóc nhà lẩ/ần trong mây, dùng thuốc nga/ày và gọi", 1e-5f,
         "nóc nhà lẩn trong mây, dùng thuốc ngay và gọi"},  // what stands there is seldom said
        {"Đố/ổ Tiến Lợi", 0.3f, "Đỗ Tiến Lợi"},
        {"Vu/ụ Pháp Chế", 0.6f, "Vụ Pháp Chế"},
        {"ngày 2O tháng C2 năm 2O25", 0, "ngày 20 tháng 02 năm 2025"},
        {"phòng 2C", 0, "phòng 2C"},
        {"o", 0, "0"},
        {"0 Nộp hồ sơ", 0, "o Nộp hồ sơ"},
        {"0 VNĐ", 0, "0 VNĐ"},
        {"z00 x0 lúc 0h00", 0, "zoo x0 lúc 0h00"},
        {"I.25O.0oo,I5 l08.827 I.2 Io.2 II.III", 0, "1.250.000,15 108.827 I.2 Io.2 II.III"},
        {"QUYẾT ĐỊN H:", 0, "QUYẾT ĐỊNH:"},
        {"truy ền hình, in form, chị Ý, lớp 1A", 0, "truyền hình, in form, chị Ý, lớp 1A"},
        {"last one no/ốt later than 30 June", 0.2f, "last one not later than 30 June"},
        {"tỉnh Thanh Hoa/á", 0.3f, "tỉnh Thanh Hoá"},
        {"ngày 19 thả/áng 6 năm 2015", 0.01f, "ngày 19 tháng 6 năm 2015"},
        {"vào thế kỷ XX, quận Ô Môn", 0, "vào thế kỷ XX, quận Ô Môn"},
        {"Thanh toan tie/ền dien thang 5", 0.1f, "Thanh toan tien dien thang 5"},
        {"12 CHUYE/ỀN TIE/ỀN", 0.1f, "12 CHUYEN TIEN"},
        {"tong += gia * 4", 0, "tong += gia * 4"},
        {"5x+ 6= 0, y =3, z = +5, 1+1=2", 0, "5x + 6 = 0, y = 3, z = +5, 1+1=2"},
        {"Δ = 9 – 4 • 7 •6, • 12 điểm", 0, "Δ = 9 – 4 · 7 ·6, • 12 điểm"},
        {"(21– 22), từ –5 đến 3", 0, "(21 – 22), từ –5 đến 3"},
        {"lắp 120 m ống và 5m ống, m ưa to", 0, "lắp 120 m ống và 5m ống, mưa to"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.expected);
        std::vector<Letter> letters = read_as(c.read, c.chance);
        settle_by_sense(letters);
        std::string text;
        for (const Letter& letter : letters) append_utf8(text, letter.character);
        EXPECT_EQ(text, c.expected);
    }
}

}  // namespace
}  // namespace lumora::ocr
