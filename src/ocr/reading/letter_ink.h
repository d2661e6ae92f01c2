#pragma once

#include <vector>

#include "ocr/reading/line_reader.h"
#include "ocr/rows/page_rows.h"

// What the ink of a row tells better than the model that read it. `left` is where the model's picture of the
// row begins on the page.
namespace lumora::ocr {

// "sơ." alone in its row looks like "SƠ.": only the page's usual height tells its capitals from small
// letters.
void lower_lone_word(std::vector<Letter>& letters, const Page& page, const Row& row, int left);

// "§" before a number looks like "8" or "S", but reaches below the line.
void read_section_signs(std::vector<Letter>& letters, const Page& page, const Row& row, int left);

// The sign of an ion, as in NH₄⁺ and NO₃⁻, that a piece of a row can be by its form and place. 0: none.
[[nodiscard]] char32_t read_charge(const Page& page, const Row& row, std::size_t place);

// The same where it touches the raised figure before it, as in Ca²⁺, and where it begins.
struct TouchingCharge {
    char32_t sign = 0;
    int left = 0;
};
[[nodiscard]] TouchingCharge read_touching_charge(const Page& page, const Row& row, const Blob& figure);

// The dots of "4 · 7 · 9 = 252", which the model passes over.
void read_dots_between_factors(std::vector<Letter>& letters, const Page& page, const Row& row, int left);

// Ink as large as a letter that none was read from, such as a star: the letter beside it gets doubtful.
void doubt_beside_unread_ink(std::vector<Letter>& letters, const Page& page, const Row& row, int left);

}  // namespace lumora::ocr
