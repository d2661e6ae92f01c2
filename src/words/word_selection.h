#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "store/records.h"
#include "words/word_records.h"

namespace lumora {

// Leaves a line only these of its words, in this order, with the count that goes with them. Its text
// stays.
void keep_words(Line& line, std::span<const std::uint64_t> word_indices);

// The lowest usable score; 0 when there is none.
[[nodiscard]] float lowest_score(std::span<const float> scores);

// The line that only these words of `line` make, from left to right.
[[nodiscard]] Line piece_of(const Line& line, std::vector<WordSpan> words);

}  // namespace lumora
