#include "base/text.h"

#include <unicase.h>
#include <unictype.h>
#include <uninorm.h>
#include <unistr.h>

#include <charconv>
#include <cstdlib>
#include <memory>

namespace lumora {
namespace {

const std::uint8_t* bytes(std::string_view text) {
    return reinterpret_cast<const std::uint8_t*>(text.data());
}

// The result of one of the library's functions, which comes in memory of its own.
template <typename Make>
std::string taken(const Make& make) {
    std::size_t size = 0;
    const std::unique_ptr<std::uint8_t, decltype(&std::free)> text(make(&size), &std::free);
    return text ? std::string(reinterpret_cast<const char*>(text.get()), size) : std::string();
}

bool is_ascii(std::string_view text) {
    for (const char c : text)
        if (static_cast<unsigned char>(c) >= 0x80) return false;
    return true;
}

// Letters of Vietnamese and what stands around them. These are composed already, and each is one letter in
// the other case too, so that most text needs no look at what stands beside a letter.
bool is_simple(char32_t c) {
    if (c <= 0xFF) return c != U'ß';
    if (c >= U'Ạ' && c <= U'ỹ') return true;
    return (c >= U'‐' && c <= U'›') || std::u32string_view(U"ăĂđĐơƠưƯĩĨũŨ").contains(c);
}

bool is_simple(std::string_view text) {
    for (std::size_t i = 0; i < text.size();)
        if (!is_simple(next_character(text, i))) return false;
    return true;
}

template <typename Change>
std::string each_letter(std::string_view text, const Change& change) {
    std::string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) append_utf8(result, change(next_character(text, i)));
    return result;
}

char32_t simple_letter_without_marks(char32_t c) {
    c = uc_tolower(c);
    ucs4_t parts[UC_DECOMPOSITION_MAX_LENGTH];
    while (uc_canonical_decomposition(c, parts) > 0) c = parts[0];
    return c == U'đ' ? U'd' : c;
}

bool continues_character(char byte) {
    return (static_cast<unsigned char>(byte) & 0xC0) == 0x80;
}

std::string valid(std::string_view text) {
    return each_letter(text, [](char32_t c) { return c; });
}

std::string normalized(std::string_view text, uninorm_t form) {
    const std::string sound = valid(text);
    return taken(
        [&](std::size_t* size) { return u8_normalize(form, bytes(sound), sound.size(), nullptr, size); });
}

}  // namespace

std::string to_nfc(std::string_view text) {
    return is_simple(text) ? std::string(text) : normalized(text, UNINORM_NFC);
}

std::string to_nfd(std::string_view text) {
    return is_ascii(text) ? std::string(text) : normalized(text, UNINORM_NFD);
}

std::string to_upper(std::string_view text) {
    if (is_simple(text)) return each_letter(text, uc_toupper);
    const std::string sound = valid(text);
    return taken([&](std::size_t* size) {
        return u8_toupper(bytes(sound), sound.size(), nullptr, nullptr, nullptr, size);
    });
}

std::string to_lower(std::string_view text) {
    if (is_simple(text)) return each_letter(text, uc_tolower);
    const std::string sound = valid(text);
    return taken([&](std::size_t* size) {
        return u8_tolower(bytes(sound), sound.size(), nullptr, nullptr, nullptr, size);
    });
}

std::string to_ascii_lower(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + ('a' - 'A'));
    return result;
}

std::string without_marks(std::string_view text) {
    if (is_simple(text)) return each_letter(text, simple_letter_without_marks);
    const std::string parts = to_nfd(to_lower(text));
    std::string result;
    for (std::size_t i = 0; i < parts.size();) {
        const char32_t c = next_character(parts, i);
        if (uc_is_general_category_withtable(c, UC_CATEGORY_MASK_Mn)) continue;
        append_utf8(result, c == U'đ' ? U'd' : c);
    }
    return result;
}

std::string_view trim(std::string_view text) {
    std::size_t begin = 0;
    while (begin < text.size()) {
        std::size_t next = begin;
        if (!is_white_space(next_character(text, next))) break;
        begin = next;
    }
    text.remove_prefix(begin);
    while (!text.empty()) {
        std::size_t last = text.size() - 1;
        while (last > 0 && continues_character(text[last])) --last;
        std::size_t end = last;
        if (!is_white_space(next_character(text, end)) || end != text.size()) break;
        text = text.substr(0, last);
    }
    return text;
}

std::string without_spaces(std::string_view text) {
    std::string result(text);
    std::erase(result, ' ');
    return result;
}

bool is_blank(std::string_view text) {
    return trim(text).empty();
}

std::vector<std::string_view> split_words(std::string_view text) {
    std::vector<std::string_view> words;
    std::size_t start = 0;
    for (std::size_t i = 0; i < text.size();) {
        const std::size_t here = i;
        if (!is_white_space(next_character(text, i))) continue;
        if (here > start) words.push_back(text.substr(start, here - start));
        start = i;
    }
    if (text.size() > start) words.push_back(text.substr(start));
    return words;
}

std::size_t count_words(std::string_view text) {
    return split_words(text).size();
}

std::string join(const std::vector<std::string_view>& parts, std::string_view separator) {
    std::string result;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (i > 0) result += separator;
        result += parts[i];
    }
    return result;
}

std::size_t count_characters(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t i = 0; i < text.size(); ++count) (void)next_character(text, i);
    return count;
}

std::size_t count_letters(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t i = 0; i < text.size();) count += is_alphabetic(next_character(text, i));
    return count;
}

bool is_in_capitals(std::string_view text) {
    return text == to_upper(text) && text != to_lower(text);
}

std::size_t count_letters_and_digits(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t i = 0; i < text.size();) {
        const char32_t c = next_character(text, i);
        count += is_alphabetic(c) || is_numeric(c);
    }
    return count;
}

char32_t next_character(std::string_view text, std::size_t& position) {
    if (static_cast<unsigned char>(text[position]) < 0x80)
        return static_cast<unsigned char>(text[position++]);
    ucs4_t character = 0;
    const int size = u8_mbtouc(&character, bytes(text) + position, text.size() - position);
    position += static_cast<std::size_t>(size);
    return character;
}

std::optional<std::uint64_t> parse_unsigned(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    std::uint64_t value = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    if (error != std::errc{} || stop != end) return std::nullopt;
    return value;
}

std::u32string to_utf32(std::string_view text) {
    std::u32string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) result += next_character(text, i);
    return result;
}

void append_utf8(std::string& text, char32_t character) {
    if (character < 0x80) return text.push_back(static_cast<char>(character));
    std::uint8_t bytes[4];
    const int size = u8_uctomb(bytes, character, sizeof bytes);
    if (size < 0)
        text += "\uFFFD";
    else
        text.append(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(size));
}

std::string to_utf8(std::u32string_view text) {
    std::string result;
    result.reserve(text.size() * 2);
    for (const char32_t c : text) append_utf8(result, c);
    return result;
}

std::string to_utf8(std::u16string_view text) {
    std::string result;
    const auto* units = reinterpret_cast<const std::uint16_t*>(text.data());
    for (std::size_t i = 0; i < text.size();) {
        ucs4_t character = 0;
        i += static_cast<std::size_t>(u16_mbtouc(&character, units + i, text.size() - i));
        append_utf8(result, character);
    }
    return result;
}

std::u16string to_utf16(std::string_view text) {
    std::u16string result;
    for (std::size_t i = 0; i < text.size();) {
        std::uint16_t units[2];
        const int size = u16_uctomb(units, next_character(text, i), 2);
        result.append(units, units + size);
    }
    return result;
}

std::string_view cut_to_bytes(std::string_view text, std::size_t bytes) {
    if (text.size() <= bytes) return text;
    while (bytes > 0 && continues_character(text[bytes])) --bytes;
    return text.substr(0, bytes);
}

bool is_white_space(char32_t c) {
    return uc_is_property_white_space(c);
}
bool is_alphabetic(char32_t c) {
    return uc_is_property_alphabetic(c);
}
bool is_numeric(char32_t c) {
    return uc_is_general_category_withtable(c, UC_CATEGORY_MASK_N);
}
bool is_uppercase(char32_t c) {
    return uc_is_property_uppercase(c);
}
bool is_lowercase(char32_t c) {
    return uc_is_property_lowercase(c);
}

}  // namespace lumora
