#include "base/text.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(Text, ComposesLettersAndReplacesInvalidBytes) {
    EXPECT_EQ(to_nfc("Quyê\u0301t \u0111i\u0323nh"), "Quyết định");
    EXPECT_EQ(to_nfc("a\xff\xc3"), "a\uFFFD\uFFFD");
}

TEST(Text, TrimsAndSplitsAtUnicodeSpace) {
    EXPECT_EQ(trim("\u00A0 số 12\u3000\n"), "số 12");
    EXPECT_EQ(trim(" \u2003 "), "");
    const std::vector<std::string_view> expected = {"một", "hai"};
    EXPECT_EQ(split_words("  một\u00A0 hai "), expected);
}

TEST(Text, MapsVietnameseLetters) {
    EXPECT_EQ(to_upper("Nguyễn Đức, ưỡn"), "NGUYỄN ĐỨC, ƯỠN");
    EXPECT_EQ(to_lower("ƯỜNG Ỷ"), "ường ỷ");
    EXPECT_EQ(without_marks("Đường số Ổn"), "duong so on");
}

TEST(Text, CutsBetweenCharacters) {
    EXPECT_EQ(cut_to_bytes("aệb", 2), "a");
    EXPECT_EQ(cut_to_bytes("aệb", 4), "aệ");
}

}  // namespace lumora
