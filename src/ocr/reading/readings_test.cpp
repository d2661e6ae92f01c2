#include "ocr/reading/readings.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace lumora::ocr {
namespace {

// A star stands for a letter that was passed over.
std::vector<Letter> read_as(std::string_view text) {
    std::vector<Letter> letters;
    float x = 0;
    for (const char32_t c : to_utf32(text)) {
        if (c != U'*') letters.push_back({c, x, 0.9f, {}});
        x += 10;
    }
    return letters;
}

TEST(Readings, WordGivesWayWhenAllOthersSeeAnotherNumberOfLetters) {
    struct Case {
        const char *best, *second, *third, *fourth, *expected;
    };
    for (const Case& c :
         {Case{"MST 313*16430 x", "MST 313416430 x", "M*T 313416430 x", "MST 313416430 y", "MST 313416430 x"},
          Case{"đã L*", "đã Lộ", "đa Lộ", "đã Lộ", "đã Lộ"},
          Case{"SGT*T", "SGTVT", "SGTYT", "SGTPT", "SGTVT"},  // each sees another
          Case{"số 1*", "số 12", "số 1*", "số 12", "số 1"},   // one more sees it so
          Case{"tupon", "*upon", "*upon", "*upon", "upon"}, Case{"lợi", "iợi", "iợi", "iợi", "lợi"}}) {
        std::vector<Letter> best = read_as(c.best);
        settle_by_readings(best, {best, read_as(c.second), read_as(c.third), read_as(c.fourth)});
        std::string text;
        for (const Letter& letter : best) append_utf8(text, letter.character);
        EXPECT_EQ(text, c.expected);
    }
}

}  // namespace
}  // namespace lumora::ocr
