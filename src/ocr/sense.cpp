#include "ocr/sense.h"

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>

#include "base/text.h"

extern "C" {
extern const char lumora_word_pairs[], lumora_word_pairs_end[];
}

namespace lumora::ocr {
namespace {

constexpr float least_chance = 0.001f;  // of the other mark, as a share of the one that was read
constexpr float settled = 0.992f;       // confidence of a letter that its neighbours decided
constexpr float fair_chance = 0.91f;    // of a letter in a usual pair of words: nearly always right

const std::unordered_set<std::string_view>& word_pairs() {
    static const std::unordered_set<std::string_view> pairs = [] {
        std::unordered_set<std::string_view> result;
        const std::string_view text(lumora_word_pairs,
                                    static_cast<std::size_t>(lumora_word_pairs_end - lumora_word_pairs));
        for (std::size_t start = 0; start < text.size();) {
            const std::size_t end = std::min(text.find('\n', start), text.size());
            result.insert(text.substr(start, end - start));
            start = end + 1;
        }
        return result;
    }();
    return pairs;
}

// Grave, acute, tilde or hook: the marks that small print blurs into each other.
bool has_tone_above(char32_t letter) {
    constexpr std::u32string_view marked =
        U"àáãảằắẵẳầấẫẩèéẽẻềếễểìíĩỉòóõỏồốỗổờớỡởùúũủừứữửỳýỹỷÀÁÃẢẰẮẴẲẦẤẪẨÈÉẼẺỀẾỄỂÌÍĨỈÒÓÕỎỒỐỖỔỜỚỠỞÙÚŨỦỪỨỮỬỲÝỸỶ";
    return marked.contains(letter);
}

// A capital after a small letter of the same word is none; nor is a whole word of such letters that
// goes on from small ones.
void lower_stray_capitals(std::span<Letter> word, bool goes_on) {
    const auto is_marked = [](const Letter& l) { return l.character > 127; };
    const bool begins_small = is_lowercase(word.front().character) && std::ranges::any_of(word, is_marked);
    const bool all_alike =
        goes_on && std::ranges::all_of(word, [](const Letter& l) { return looks_like_small(l.character); });
    if (!begins_small && !all_alike) return;
    for (Letter& letter : word) {
        if (looks_like_small(letter.character)) make_small(letter);
    }
}

// Web and mail addresses are written small, but for those in capitals throughout.
void lower_addresses(std::vector<Letter>& letters) {
    for (auto begin = letters.begin(); begin != letters.end();) {
        const auto end = std::ranges::find(begin, letters.end(), U' ', &Letter::character);
        std::string text;
        for (const Letter& letter : std::span(begin, end)) append_utf8(text, letter.character);
        text = to_lower(text);
        const bool address =
            text.find("://") != text.npos || text.find("www.") != text.npos || text.find('@') != text.npos;
        const bool capitals = std::any_of(begin, end, [](const Letter& l) {
            return is_uppercase(l.character) && !looks_like_small(l.character);
        });
        if (address && !capitals)
            for (Letter& letter : std::span(begin, end))
                if (looks_like_small(letter.character)) make_small(letter);
        begin = end == letters.end() ? end : end + 1;
    }
}

struct WordPlace {
    std::size_t begin = 0, end = 0;
    bool follows = false;  // nothing but a blank parts it from the word before
};

std::vector<WordPlace> find_words(const std::vector<Letter>& letters) {
    std::vector<WordPlace> words;
    bool follows = false;
    for (std::size_t i = 0; i < letters.size();) {
        if (!is_alphabetic(letters[i].character)) {
            follows = follows && letters[i].character == U' ';
            ++i;
            continue;
        }
        const std::size_t begin = i;
        while (i < letters.size() && is_alphabetic(letters[i].character)) ++i;
        words.push_back({begin, i, follows});
        follows = true;
    }
    return words;
}

}  // namespace

char32_t base_letter(char32_t letter) {
    std::string text;
    append_utf8(text, letter);
    text = without_marks(text);
    std::size_t start = 0;
    const char32_t base = next_character(text, start);
    return is_uppercase(letter) && base >= U'a' && base <= U'z' ? base - U'a' + U'A' : base;
}

bool looks_like_small(char32_t letter) {
    return is_uppercase(letter) && std::u32string_view(U"COSUVWXZ").contains(base_letter(letter));
}

void make_small(Letter& letter) {
    std::string text;
    append_utf8(text, letter.character);
    text = to_lower(text);
    std::size_t start = 0;
    letter.character = next_character(text, start);
}

void settle_by_sense(std::vector<Letter>& letters) {
    lower_addresses(letters);
    const std::vector<WordPlace> words = find_words(letters);
    const auto text_of = [&](const WordPlace& word) {
        std::string text;
        for (std::size_t i = word.begin; i < word.end; ++i) append_utf8(text, letters[i].character);
        return to_lower(text);
    };
    for (std::size_t n = 0; n < words.size(); ++n) {
        const WordPlace& word = words[n];
        const std::string before = n > 0 && word.follows ? text_of(words[n - 1]) : "";
        const std::string after = n + 1 < words.size() && words[n + 1].follows ? text_of(words[n + 1]) : "";
        const auto fits = [&] {
            const std::string text = text_of(word);
            return (!before.empty() && word_pairs().contains(before + ' ' + text)) ||
                   (!after.empty() && word_pairs().contains(text + ' ' + after));
        };
        const bool usual = (!before.empty() || !after.empty()) && fits();
        const bool after_small =
            n > 0 && word.follows && is_lowercase(letters[words[n - 1].end - 1].character);
        lower_stray_capitals(std::span(letters).subspan(word.begin, word.end - word.begin),
                             usual && after_small);
        if (before.empty() && after.empty()) continue;
        if (usual)
            for (Letter& letter : std::span(letters).subspan(word.begin, word.end - word.begin))
                if (letter.confidence > fair_chance) letter.confidence = std::max(letter.confidence, settled);
        for (std::size_t i = word.begin; i < word.end; ++i) {
            Letter& letter = letters[i];
            if (letter.second_confidence < least_chance * letter.confidence ||
                !has_tone_above(letter.character) || !has_tone_above(letter.second) ||
                base_letter(letter.second) != base_letter(letter.character))
                continue;
            std::swap(letter.character, letter.second);
            const bool other_fits = fits();
            if (other_fits && !usual) {
                letter.second_confidence = letter.confidence;
                letter.confidence = settled;
                break;
            }
            std::swap(letter.character, letter.second);
            if (usual && !other_fits) letter.confidence = std::max(letter.confidence, settled);
        }
    }
}

}  // namespace lumora::ocr
