#include "base/text.h"

#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/normalizer2.h>
#include <unicode/stringoptions.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf8.h>

#include <charconv>

namespace lumora {
namespace {

icu::StringPiece piece(std::string_view text) {
    return {text.data(), static_cast<int32_t>(text.size())};
}

bool is_ascii(std::string_view text) {
    for (const char c : text)
        if (static_cast<unsigned char>(c) >= 0x80) return false;
    return true;
}

bool is_valid_utf8(std::string_view text) {
    const auto size = static_cast<int32_t>(text.size());
    for (int32_t i = 0; i < size;) {
        UChar32 c;
        U8_NEXT(text.data(), i, size, c);
        if (c < 0) return false;
    }
    return true;
}

}  // namespace

std::string to_nfc(std::string_view text) {
    if (is_ascii(text)) return std::string(text);
    if (!is_valid_utf8(text)) {
        std::string valid;
        for (std::size_t i = 0; i < text.size();) append_utf8(valid, next_character(text, i));
        return to_nfc(valid);
    }
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* nfc = icu::Normalizer2::getNFCInstance(status);
    std::string result;
    icu::StringByteSink<std::string> sink(&result);
    if (U_SUCCESS(status)) nfc->normalizeUTF8(0, piece(text), sink, nullptr, status);
    return U_SUCCESS(status) ? result : std::string(text);
}

std::string to_upper(std::string_view text) {
    UErrorCode status = U_ZERO_ERROR;
    std::string result;
    icu::StringByteSink<std::string> sink(&result, static_cast<int32_t>(text.size()));
    icu::CaseMap::utf8ToUpper("", 0, piece(text), sink, nullptr, status);
    return result;
}

std::string to_lower(std::string_view text) {
    UErrorCode status = U_ZERO_ERROR;
    std::string result;
    icu::StringByteSink<std::string> sink(&result, static_cast<int32_t>(text.size()));
    icu::CaseMap::utf8ToLower("", 0, piece(text), sink, nullptr, status);
    return result;
}

std::string to_ascii_lower(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + ('a' - 'A'));
    return result;
}

std::string to_nfd(std::string_view text) {
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* nfd = icu::Normalizer2::getNFDInstance(status);
    std::string result;
    icu::StringByteSink<std::string> sink(&result, static_cast<int32_t>(text.size()));
    nfd->normalizeUTF8(0, piece(text), sink, nullptr, status);
    return result;
}

std::string without_marks(std::string_view text) {
    const std::string parts = to_nfd(to_lower(text));
    std::string result;
    for (std::size_t i = 0; i < parts.size();) {
        const char32_t c = next_character(parts, i);
        if (u_charType(static_cast<UChar32>(c)) == U_NON_SPACING_MARK) continue;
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
        auto start = static_cast<int32_t>(text.size());
        UChar32 c;
        U8_PREV(text.data(), 0, start, c);
        if (c < 0 || !is_white_space(static_cast<char32_t>(c))) break;
        text = text.substr(0, static_cast<std::size_t>(start));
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

std::size_t count_letters_and_digits(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t i = 0; i < text.size();) {
        const char32_t c = next_character(text, i);
        count += is_alphabetic(c) || is_numeric(c);
    }
    return count;
}

char32_t next_character(std::string_view text, std::size_t& position) {
    auto i = static_cast<int32_t>(position);
    UChar32 c;
    U8_NEXT_OR_FFFD(text.data(), i, static_cast<int32_t>(text.size()), c);
    position = static_cast<std::size_t>(i);
    return static_cast<char32_t>(c);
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
    char bytes[U8_MAX_LENGTH];
    int32_t size = 0;
    UBool error = false;
    U8_APPEND(reinterpret_cast<uint8_t*>(bytes), size, U8_MAX_LENGTH, static_cast<UChar32>(character), error);
    if (error)
        text += "\uFFFD";
    else
        text.append(bytes, static_cast<std::size_t>(size));
}

std::string to_utf8(std::u32string_view text) {
    std::string result;
    result.reserve(text.size() * 2);
    for (const char32_t c : text) append_utf8(result, c);
    return result;
}

std::string to_utf8(std::u16string_view text) {
    std::string result;
    icu::UnicodeString(false, text.data(), static_cast<int32_t>(text.size())).toUTF8String(result);
    return result;
}

std::u16string to_utf16(std::string_view text) {
    const icu::UnicodeString units = icu::UnicodeString::fromUTF8(piece(text));
    return {units.getBuffer(), static_cast<std::size_t>(units.length())};
}

std::string_view cut_to_bytes(std::string_view text, std::size_t bytes) {
    if (text.size() <= bytes) return text;
    while (bytes > 0 && U8_IS_TRAIL(text[bytes])) --bytes;
    return text.substr(0, bytes);
}

bool is_white_space(char32_t c) {
    return u_isUWhiteSpace(static_cast<UChar32>(c));
}
bool is_alphabetic(char32_t c) {
    return u_isUAlphabetic(static_cast<UChar32>(c));
}
bool is_numeric(char32_t c) {
    return U_GET_GC_MASK(static_cast<UChar32>(c)) & U_GC_N_MASK;
}
bool is_uppercase(char32_t c) {
    return u_isUUppercase(static_cast<UChar32>(c));
}
bool is_lowercase(char32_t c) {
    return u_isULowercase(static_cast<UChar32>(c));
}

}  // namespace lumora
