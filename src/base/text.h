#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Unicode text in UTF-8. Everything here takes any bytes: what is not UTF-8 counts
// as the replacement character U+FFFD.
namespace lumora {

// Composed form (NFC), which every keyword of the system expects. Invalid bytes
// become U+FFFD, so the result is always valid UTF-8.
[[nodiscard]] std::string to_nfc(std::string_view text);

// Decomposed form (NFD): each letter is followed by its marks. đ stays one character.
[[nodiscard]] std::string to_nfd(std::string_view text);

// Full case mapping without a locale: one letter may become several.
[[nodiscard]] std::string to_upper(std::string_view text);
[[nodiscard]] std::string to_lower(std::string_view text);

// Only A to Z change: for words of a format or a command line.
[[nodiscard]] std::string to_ascii_lower(std::string_view text);

// The text without marks on its letters, in lower case, đ as d: for comparing what
// was read with and without diacritics.
[[nodiscard]] std::string without_marks(std::string_view text);

// Without leading and trailing White_Space; a view into `text`.
[[nodiscard]] std::string_view trim(std::string_view text);
[[nodiscard]] bool is_blank(std::string_view text);

// Without ' ', wherever it stands.
[[nodiscard]] std::string without_spaces(std::string_view text);

// Runs of characters that are not White_Space; views into `text`.
[[nodiscard]] std::vector<std::string_view> split_words(std::string_view text);
[[nodiscard]] std::size_t count_words(std::string_view text);
[[nodiscard]] std::string join(const std::vector<std::string_view>& parts, std::string_view separator);

[[nodiscard]] std::size_t count_characters(std::string_view text);
[[nodiscard]] std::size_t count_letters(std::string_view text);  // Alphabetic
[[nodiscard]] std::size_t count_letters_and_digits(std::string_view text);
[[nodiscard]] bool is_in_capitals(std::string_view text);  // all its letters, and it has some

// Reads the character at `position` and moves `position` behind it.
[[nodiscard]] char32_t next_character(std::string_view text, std::size_t& position);
[[nodiscard]] std::u32string to_utf32(std::string_view text);
[[nodiscard]] std::string to_utf8(std::u32string_view text);
void append_utf8(std::string& text, char32_t character);
[[nodiscard]] std::string to_utf8(std::u16string_view text);
[[nodiscard]] std::u16string to_utf16(std::string_view text);

// At most `bytes` bytes of the text, cut between two characters.
[[nodiscard]] std::string_view cut_to_bytes(std::string_view text, std::size_t bytes);

// Decimal digits with an optional "+" before them and nothing else; none beyond 64 bits.
[[nodiscard]] std::optional<std::uint64_t> parse_unsigned(std::string_view text);

// The Unicode properties of the same names.
[[nodiscard]] bool is_white_space(char32_t c);
[[nodiscard]] bool is_alphabetic(char32_t c);
[[nodiscard]] bool is_numeric(char32_t c);  // general categories Nd, Nl, No
[[nodiscard]] bool is_uppercase(char32_t c);
[[nodiscard]] bool is_lowercase(char32_t c);
[[nodiscard]] constexpr bool is_ascii_digit(char32_t c) {
    return c >= '0' && c <= '9';
}

}  // namespace lumora
