#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "store/records.h"

// What is known of the words of a line is stored among its flags, as text. Only the records' JSON
// (and tests) need this form; everybody else reads Line::words.
//
//   word-span:{index}:{confidence x 10000}:{x0},{y0},{x1},{y1}:{text}
//   word-score-v1:{index}:{raw}:{adjusted}:{engine|digit-letter-mix}
//   word-count:{count}
//   rule-below:{x0},{y0},{x1},{y1}
//   word-bold:{index}:{text}, word-italic:{index}:{text}
namespace lumora {

// Moves the words out of the flags. Damaged records stay there.
void read_word_flags(Line& line);

// All flags as they are stored: the words first.
[[nodiscard]] std::vector<std::string> stored_flags(const Line& line);

// A word that recognition marked as bold or italic.
struct WordStyle {
    std::string_view text;  // the word as recognised; a view into the flag
    std::uint64_t word_idx = 0;
    std::string_view style;  // "word-bold" or "word-italic"
    bool operator==(const WordStyle&) const = default;
};

// Takes it off the front of `text`; false when it does not stand there.
bool take_prefix(std::string_view& text, std::string_view prefix);

[[nodiscard]] std::optional<WordStyle> parse_word_style_flag(std::string_view flag);
[[nodiscard]] std::optional<WordSpan> parse_word_span_flag(std::string_view flag);
[[nodiscard]] std::string format_word_span_flag(const WordSpan& span);
[[nodiscard]] std::string format_word_score_flag(const WordConfidenceSample& sample);

}  // namespace lumora
