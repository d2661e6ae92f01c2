#include "pdf_ops/redaction/person_names.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "base/text.h"
#include "wording/family_names.h"

namespace lumora::pdf_ops {
namespace {

enum class Letters : std::uint8_t { None, Capital, Capitals, Mixed };  // "Ý", "AN", "An"

// None for what is no syllable with a capital.
Letters read_syllable(std::string_view word) {
    constexpr std::size_t longest = 7;  // "Nghiêng"
    std::size_t letters = 0, capitals = 0;
    for (std::size_t at = 0; at < word.size(); ++letters) {
        const char32_t c = next_character(word, at);
        if (!is_alphabetic(c) || (letters == 0 && !is_uppercase(c))) return Letters::None;
        capitals += is_uppercase(c);
    }
    const bool has_vowel = without_marks(word).find_first_of("aeiouy") != std::string::npos;
    if (letters == 0 || letters > longest || (letters > 1 && !has_vowel)) return Letters::None;
    return letters == 1 ? Letters::Capital : capitals == letters ? Letters::Capitals : Letters::Mixed;
}

// Begins the next name: "Lê Thị Vân" above "Bà Bùi Thị Liên".
bool is_address_of_person(std::string_view word) {
    constexpr std::string_view words[] = {"Ông", "Bà", "Chị", "Vợ", "Chồng"};
    return std::ranges::find(words, word) != std::end(words);
}

// "võ Bá Hải": pictures don't always tell small letters from capitals.
bool is_misread_family_name(std::string_view word) {
    const auto name = wording::find_family_name(word);
    return name && word == to_lower(*name);
}

// "Quách Thùy vân", where nothing follows but another person.
bool is_misread_given_name(std::string_view word, std::string_view rest) {
    const auto following = split_words(rest);
    if (word.empty() || to_lower(word) != word || (!following.empty() && !is_address_of_person(following[0])))
        return false;
    std::size_t second = 0;
    (void)next_character(word, second);
    return read_syllable(to_upper(word.substr(0, second)).append(word.substr(second))) == Letters::Mixed;
}

}  // namespace

TextRange read_persons_name(std::string_view text, std::size_t start, std::size_t end) {
    constexpr std::size_t most_words = 6;
    TextRange name{start, start};
    Letters style = Letters::Capital;
    std::size_t words = 0;
    for (std::size_t at = start; words < most_words; ++words) {
        at = std::min(text.find_first_not_of(' ', at), end);
        const std::size_t stop = std::min(text.find_first_of(" ,.;:()/-", at), end);
        const std::string_view word = text.substr(at, stop - at);
        Letters letters = read_syllable(word);
        if (words == 0 && is_misread_family_name(word)) letters = Letters::Mixed;
        if (words == 2 && style == Letters::Mixed && is_misread_given_name(word, text.substr(stop)))
            letters = Letters::Mixed;
        if (letters == Letters::None || is_address_of_person(word)) break;
        if (letters != Letters::Capital) {
            if (style != Letters::Capital && style != letters) break;  // "LÊ VĂN AN Chức vụ"
            style = letters;
        }
        if (words == 0) name.start = at;
        name.end = at = stop;
        if (at == end || text[at] != ' ') {
            ++words;
            break;
        }
    }
    return words < 2 ? TextRange{start, start} : name;
}

bool is_persons_name(std::string_view text) {
    text = trim(text);
    const TextRange name = read_persons_name(text, 0, text.size());
    const auto letters = std::ranges::count_if(
        split_words(text), [](std::string_view word) { return count_characters(word) == 1; });
    return name.end - name.start == text.size() && letters < 2 && has_family_name(text);
}

bool has_family_name(std::string_view name) {
    constexpr std::string_view city = "ho chi minh";
    return wording::is_family_name(name.substr(0, name.find(' '))) && !without_marks(name).starts_with(city);
}

}  // namespace lumora::pdf_ops
