#include "ocr/reading/doubt.h"

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_set>

#include "base/text.h"

namespace lumora::ocr {
namespace {

constexpr float doubtful = 0.8f;  // of the confidence of an odd word; below 0.9 a line is shown for review

// All endings of syllables, with the marks of their vowels but without tones.
constexpr std::string_view rimes =
    "a ac ach ai ak am an ang anh ao ap at au ay ăc ăk ăm ăn ăng ăp ăt âc âm ân âng âp ât âu ây "
    "e ec em en eng eo ep et ê êch êm ên ênh êp êt êu i ia ich im in inh ip it iu iêc iêm iên iêng iêp "
    "iêt iêu o oa oac oach oai oam oan oang oanh oao oap oat oay oăc oăm oăn oăng oăt oc oe oen oeo oet "
    "oi om on ong oong ooc op ot ô ôc ôi ôm ôn ông ôp ôt ơ ơi ơm ơn ơp ơt u ua uc ui um un ung up ut "
    "uân uâng uât uây uê uêch uênh uôc uôi uôm uôn uông uôt uơ uy uya uych uyn uynh uyp uyt uyu uyên "
    "uyêt ư ưa ưc ưi ưng ưt ưu ươc ươi ươm ươn ương ươp ươt ươu y yêm yên yêng yêt yêu ych ynh yt";
constexpr std::string_view onsets = "b c ch d đ g gh gi h k kh l m n ng ngh nh p ph qu r s t th tr v x kr";

std::unordered_set<std::string_view> listed(std::string_view words) {
    const std::vector<std::string_view> all = split_words(words);
    return {all.begin(), all.end()};
}

bool is_syllable(std::string_view text) {
    static const auto known_rimes = listed(rimes), known_onsets = listed(onsets);
    for (std::size_t cut = 0; cut <= std::min<std::size_t>(3, text.size()); ++cut)
        if ((cut == 0 || known_onsets.contains(text.substr(0, cut))) &&
            known_rimes.contains(text.substr(cut)))
            return true;
    return false;
}

bool is_vowel(char32_t c) {
    return std::u32string_view(U"aăâeêioôơuưy").contains(c);
}

// "1.250.000" has the groups 1, 3, 3 and the marks "..".
struct Number {
    std::vector<std::size_t> groups{0};
    std::string marks;  // between the groups
};

std::optional<Number> parse_number(std::string_view text) {
    Number number;
    for (const char c : text) {
        if (c >= '0' && c <= '9') {
            ++number.groups.back();
        } else if (c == '.' || c == ',' || c == ':') {
            number.marks += c;
            number.groups.push_back(0);
        } else {
            return std::nullopt;
        }
    }
    if (!number.marks.empty() && number.groups.back() == 0) number.marks.pop_back(), number.groups.pop_back();
    return number;
}

// Whether a number is meant to stand in groups of three digits but doesn't, or has two kinds of mark
// between them.
bool is_odd_number(std::string_view text) {
    const auto number = parse_number(text);
    if (!number) return false;
    const auto& [groups, marks] = *number;
    if (groups.size() < 3 || std::ranges::count(groups, 3u) == 0 || std::ranges::max(groups) > 3)
        return false;
    const bool mixed = std::any_of(marks.begin(), marks.end() - 1, [&](char c) { return c != marks[0]; }) ||
                       (marks.back() != marks[0] && groups.back() == 3);
    return mixed || std::any_of(groups.begin() + 1, groups.end() - 1, [](std::size_t n) { return n != 3; });
}

std::string_view without_signs(std::string_view word) {
    constexpr std::string_view signs = ".,;:!?()[]{}\"'/-+*";
    const std::size_t start = word.find_first_not_of(signs);
    return start == word.npos ? "" : word.substr(start, word.find_last_not_of(signs) - start + 1);
}

// "16.307 955": two words that would be one amount, but for a stop that a copy has lost.
bool is_broken_number(std::string_view word, std::string_view next) {
    const auto begin = parse_number(without_signs(word)), end = parse_number(without_signs(next));
    if (!begin || !end || begin->marks.size() + end->marks.size() == 0) return false;
    const auto is_three = [](std::size_t digits) { return digits == 3; };
    return begin->groups.front() > 0 && begin->groups.front() <= 3 && !without_signs(word).starts_with('0') &&
           std::all_of(begin->groups.begin() + 1, begin->groups.end(), is_three) &&
           std::ranges::all_of(end->groups, is_three);
}

// A stop that small letters follow is mostly dust.
bool has_odd_stop(std::string_view word, std::string_view next) {
    std::size_t start = 0;
    if (!word.ends_with('.') || next.empty() || !is_lowercase(next_character(next, start))) return false;
    const std::u32string letters = to_utf32(word.substr(0, word.size() - 1));
    return letters.size() > 2 && std::ranges::all_of(letters, is_lowercase);
}

}  // namespace

bool is_spelt_well(std::string_view word) {
    const std::u32string letters = to_utf32(word);
    if (letters.size() == 1 || std::ranges::all_of(letters, [](char32_t c) { return c < 128; })) return true;
    constexpr std::u32string_view tones = U"\u0300\u0301\u0303\u0309\u0323", hats = U"\u0302\u0306\u031B";
    std::u32string plain;
    char32_t tone = 0;
    std::size_t letter = 0, toned = 0;  // counted from 1
    for (const char32_t c : to_utf32(to_nfd(to_lower(word)))) {
        const bool is_tone = tones.contains(c);
        if (is_tone && tone) return false;
        if (is_tone) tone = c, toned = letter;
        if (!is_tone) plain += c;
        if (!is_tone && !hats.contains(c)) ++letter;
    }
    if (!tone && std::ranges::none_of(letters, is_lowercase)) return true;  // "QĐ"
    const std::string text = to_nfc(to_utf8(plain));
    if (!is_syllable(text)) return false;
    const std::u32string syllable = to_utf32(text);
    if (is_vowel(syllable.back())) return true;
    // Before a last consonant the tone stands on the last vowel, and c, ch, p, t allow only two tones.
    const std::size_t last_vowel = std::u32string_view(syllable).find_last_of(U"aăâeêioôơuưy") + 1;
    if (tone && toned != last_vowel) return false;
    const bool stopped =
        text.ends_with('c') || text.ends_with("ch") || text.ends_with('p') || text.ends_with('t');
    return !stopped || tone == U'\u0301' || tone == U'\u0323';
}

void doubt(RawOcrWord& word, float most) {
    word.confidence = std::min(word.confidence, most);
    word.again = 0;
}

void doubt_odd_words(std::vector<RawOcrWord>& words) {
    for (std::size_t i = 0; i < words.size(); ++i) {
        RawOcrWord& word = words[i];
        const std::string_view core = without_signs(word.text);
        const std::u32string letters = to_utf32(core);
        const bool is_word = !letters.empty() && std::ranges::all_of(letters, is_alphabetic);
        const std::string_view next = i + 1 < words.size() ? std::string_view(words[i + 1].text) : "";
        if ((is_word && !is_spelt_well(core)) || is_odd_number(word.text) || has_odd_stop(word.text, next))
            doubt(word, doubtful * word.confidence);
        if (is_broken_number(word.text, next))
            for (RawOcrWord* part : {&word, &words[i + 1]}) doubt(*part, doubtful * part->confidence);
    }
}

}  // namespace lumora::ocr
