/*
 * Checks spelling on single words and oddness on pairs, since some words look odd only through
 * what stands behind them.
 */
#include "ocr/reading/doubt.h"

#include <gtest/gtest.h>

namespace lumora::ocr {
namespace {

TEST(Doubt, KnowsHowSyllablesAreSpelt) {
    for (const char* word :
         {"người", "Nguyễn", "quyết", "giếng", "Đắk", "khoẻ", "hóa", "nghiệm", "QĐ", "LED", "đ"})
        EXPECT_TRUE(is_spelt_well(word)) << word;
    for (const char* word : {"ngườị", "đat", "dọanh", "ĐUỢC", "khônig", "nhạt̃", "bềg"})
        EXPECT_FALSE(is_spelt_well(word)) << word;
}

TEST(Doubt, IsLessSureOfWhatCannotBeMeant) {
    struct Case {
        const char* word;
        const char* next;
        bool odd;
    };
    // "khoản." is odd before the small "vay" but not before "Vay", and "0912" before "345.678" is
    // left alone.
    for (const Case& c :
         {Case{"2,419.078.022", "", true}, Case{"13.66.048", "", true}, Case{"2.419.078,50", "", false},
          Case{"31.12.2024", "", false}, Case{"0213.3796.888", "", false}, Case{"khoản.", "vay", true},
          Case{"khoản.", "Vay", false}, Case{"(củạ)", "", true}, Case{".", "", false},
          Case{"(16.307", "955)", true}, Case{"1", "064.000", true}, Case{"0912", "345.678", false},
          Case{"250", "300", false}, Case{"ngày", "1.250", false}}) {
        // Both words start at confidence 1, so a fall of the first below 0.9 comes from the call
        // alone.
        std::vector<RawOcrWord> words = {{c.word, {}, 1}, {c.next, {}, 1}};
        doubt_odd_words(words);
        EXPECT_EQ(words[0].confidence < 0.9f, c.odd) << c.word;
    }
}

}  // namespace
}  // namespace lumora::ocr
