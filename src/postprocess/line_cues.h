#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "store/records.h"

// Facts about single lines that the layout and the export both ask for.
namespace lumora {

// A word that recognition marked as bold or italic.
struct WordStyle {
    std::string_view text;  // the word as recognised; a view into the flag
    std::uint64_t word_idx = 0;
    std::string_view style;  // "word-bold" or "word-italic"
    bool operator==(const WordStyle&) const = default;
};

[[nodiscard]] std::optional<WordStyle> parse_word_style_flag(std::string_view flag);

}  // namespace lumora
