#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"

// How bold and how slanting the letters of single words look.
namespace lumora::line_style {

// What the pieces of a word say, as sums. Above zero they speak for the style.
struct Evidence {
    float bold = 0;
    float italic = 0;
    int pieces = 0;
};

struct Word {
    std::optional<std::uint64_t> index;  // none for the whole text of a line without word records
    std::string text;
    Box box;
    Evidence evidence;
    bool bold = false;
    bool italic = false;
};

// Gives the words of a line their evidence, where their letters tell anything. `sans`: its thin strokes are
// as wide as the others. Returns how blurred they are: half-dark pixels for each dark one.
std::optional<float> weigh_words(const GrayImage& image, std::vector<Word>& words, bool sans);

// Dots and lines to write on look like fat letters.
[[nodiscard]] bool has_leader(const Word& word);

// "1." or "12:", as in "Điều 1.": a figure alone hardly shows its weight, so such a number has the style of
// the word that it counts.
[[nodiscard]] bool is_ordinal(std::string_view text);

[[nodiscard]] std::size_t count_shown_letters(const std::vector<Word>& words);

}  // namespace lumora::line_style
