#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/geometry.h"
#include "store/records.h"

// The text of a page as rows of separate pieces: what the borderless tables are found in.
namespace lumora::table {

struct Token {
    std::string text;  // trimmed, never empty
    float score = 0;
    Box box;
    float center_y = 0;
    std::vector<WordSpan> words;  // as they were read, when that is known
};

// The tokens of one visual row, from left to right; never empty.
using TokenRow = std::vector<Token>;

struct TokenRows {
    std::vector<TokenRow> rows;  // top to bottom
    float text_height = 0;       // the usual height of the tokens, at least 16
};

// No rows when the page holds too little text for a table.
[[nodiscard]] TokenRows build_token_rows(std::span<const Line> lines, float page_height);

// The texts whose middle lies in the area, as they are read.
[[nodiscard]] std::vector<TokenRow> collect_token_rows(std::span<const Line> lines, const Box& area);

// A number, a date or a code: no text is broken between two of them.
[[nodiscard]] bool is_figure(std::string_view text);

[[nodiscard]] Box row_box(const TokenRow& row);
[[nodiscard]] std::string row_text(const TokenRow& row);

// The words of a text with their places along its box, in proportion to the characters.
struct PlacedWord {
    std::string_view text;
    float x0 = 0;
    float x1 = 0;
};
[[nodiscard]] std::vector<PlacedWord> place_words(std::string_view text, float x0, float x1);
// The same with the places that were read.
[[nodiscard]] std::vector<PlacedWord> place_words(const Token& token);

}  // namespace lumora::table
