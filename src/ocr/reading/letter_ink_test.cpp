/*
 * Draws rows as bare boxes of ink and gives them the letters a model might have read, then checks
 * what the corrections make of both. Ink and letters share columns of 30 pixels, which is what
 * lets them be matched.
 */
#include "ocr/reading/letter_ink.h"

#include <gtest/gtest.h>

namespace lumora::ocr {
namespace {

constexpr int top = 10, baseline = 50;

// Pieces of ink, one in each 30 pixels.
struct PrintedRow {
    explicit PrintedRow(std::u32string_view print) {
        for (const char32_t sign : print) {
            // Blanks leave no piece but take up a column, so both are counted.
            const int x = 30 * static_cast<int>(row.blobs.size() + blanks);
            if (sign == U' ') {
                ++blanks;
                continue;
            }
            // "&" takes one character but covers nearly two columns, so a blank must follow it to
            // keep the rest in place.
            const bool dot = sign == U'·', pair = sign == U'&';  // two figures that touch
            // These end 6 pixels below the baseline, more than the tenth of the row height that a
            // section sign needs.
            const bool low = sign == U'§' || pair;
            row.blobs.push_back(static_cast<int>(page.blobs.size()));
            page.blobs.push_back(
                dot ? Blob{.left = x + 12, .top = 30, .right = x + 18, .bottom = 36, .area = 30}
                    : Blob{.left = x + 3,
                           .top = top,
                           .right = x + (pair ? 57 : 27),
                           .bottom = baseline + (low ? 6 : 0),
                           .area = 300});
        }
    }

    int blanks = 0;
    Page page;
    Row row{.top = top, .bottom = baseline, .height = baseline - top};
};

std::vector<Letter> letters_of(std::u32string_view text) {
    std::vector<Letter> letters;
    // Each letter stands in the middle of its column, at 15, 45, 75 and so on.
    for (const char32_t c : text)
        letters.push_back({c, 30.0f * static_cast<float>(letters.size()) + 15, 1, {}});
    return letters;
}

TEST(LetterInk, TellsSignsThatTheModelMistakes) {
    const struct {
        std::u32string_view print, read;
        const char* text;
    } rows[] = {
        {U"§2 9", U"82 9", "§2 9"},
        {U"82 9", U"82 9", "82 9"},
        {U"&  9", U"84 9", "84 9"},
        {U"4 · 7=28", U"4   7=28", "4 · 7=28"},
        {U"4 · 7=28", U"4 • 7=28", "4 · 7=28"},
        {U"a · b=28", U"a   b=28", "a · b=28"},
        {U"ab · c=28", U"ab   c=28", "ab   c=28"},  // dust
        {U"4 · 7 28", U"4   7 28", "4   7 28"},     // dust
    };
    for (const auto& [print, read, text] : rows) {
        const PrintedRow printed(print);
        std::vector<Letter> letters = letters_of(read);
        // Both corrections run on every row, so each case also shows that the other one leaves it
        // alone.
        read_section_signs(letters, printed.page, printed.row, 0);
        read_dots_between_factors(letters, printed.page, printed.row, 0);
        EXPECT_EQ(text_of(letters), text);
    }
}

}  // namespace
}  // namespace lumora::ocr
