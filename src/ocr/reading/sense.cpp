#include "ocr/reading/sense.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/reading_steps.h"
#include "base/text.h"
#include "wording/family_names.h"
#include "wording/folding.h"
#include "wording/word_usage.h"

namespace lumora::ocr {
namespace {

const wording::WordUsage& usage() {
    return wording::WordUsage::shared();
}

constexpr double weight_in_text = 1.15;  // against the ink
constexpr double weight_in_names = 0.7;  // "Hanh" and "Chinh" are rare but in names
constexpr float settled = 0.992f;        // confidence of a letter in a usual pair of words
constexpr float fair_chance = 0.91f;     // from which it is nearly always right there

// Weighs each form of the letter by its ink and by how well the word that it makes goes with its neighbours.
// `sense` gives the logarithm of the latter.
void choose_form(Letter& letter, const std::function<double()>& sense, double weight_of_sense) {
    if (letter.forms.empty()) return;
    std::vector<Form> all = std::move(letter.forms);
    all.insert(all.begin(), {letter.character, letter.confidence});
    float ink = 0;
    std::vector<double> weights;
    for (const Form& form : all) {
        letter.character = form.character;
        weights.push_back(std::log(form.chance) + weight_of_sense * sense());
        ink += form.chance;
    }
    const auto best = static_cast<std::size_t>(std::ranges::max_element(weights) - weights.begin());
    double sum = 0;
    for (const double weight : weights) sum += std::exp(weight - weights[best]);
    letter.character = all[best].character;
    letter.confidence = std::min(1.0f, ink) / static_cast<float>(sum);
    all.erase(all.begin() + static_cast<std::ptrdiff_t>(best));
    letter.forms = std::move(all);
}

// Whether the word is an amount like "1.250.000,50", with digits or letters that look like them.
bool is_amount(std::u32string_view word) {
    std::size_t thousands = 0;
    for (std::size_t begin = 0, end = 0; end < word.size(); begin = end + 1) {
        end = std::min(word.find_first_of(U".,", begin), word.size());
        const std::u32string_view group = word.substr(begin, end - begin);
        if (group.empty() || group.size() > 3 || group.find_first_not_of(U"0123456789OoIl") != group.npos)
            return false;
        thousands += begin > 0 && group.size() == 3;
    }
    return thousands > 0;
}

// "ngày 2O tháng C2": the numbers of a date are often stamped or written by hand.
// "I.25O.000": the figures of some typefaces look like letters. A ring alone is a nought,
// and before a sentence a bullet.
void read_figures(std::vector<Letter>& letters) {
    if (text_of(letters) == "o") letters.front().character = U'0';
    if (letters.size() > 3 && text_of(std::span(letters).first(2)) == "0 " &&
        is_uppercase(letters[2].character) && is_lowercase(letters[3].character))
        letters.front().character = U'o';
    constexpr std::u32string_view alike = U"0123456789OoCcQDlIiZzSsB", digits = U"012345678900000011122558";
    std::string before;
    for (auto begin = letters.begin(); begin != letters.end();) {
        const auto end = std::ranges::find(begin, letters.end(), U' ', &Letter::character);
        const std::string text = text_of({begin, end});
        const bool dated = before == "ngày" || before == "tháng" || before == "năm";
        const bool number = text.find_first_not_of(dated ? to_utf8(alike) : "0123456789OI") == text.npos;
        if (std::ranges::any_of(text, is_ascii_digit) && (number || is_amount(to_utf32(text))))
            for (Letter& letter : std::span(begin, end))
                if (const std::size_t n = alike.find(letter.character); n != alike.npos)
                    letter.character = digits[n];
        if (text.size() == 3 && is_lowercase(begin->character) && text.ends_with("00"))  // "zoo" is all low
            begin[1].character = begin[2].character = U'o';
        before = to_lower(text);
        begin = end == letters.end() ? end : end + 1;
    }
}

// "ĐỊN H", "truy ền": takes the blank out of a word when one of its parts is none.
void join_words(std::vector<Letter>& letters) {
    std::size_t begin = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (is_alphabetic(letters[i].character)) continue;
        std::size_t end = i + 1;
        while (end < letters.size() && is_alphabetic(letters[end].character)) ++end;
        const auto text = [&](std::size_t from, std::size_t to) {
            return wording::usual_spelling(text_of(std::span(letters).subspan(from, to - from)));
        };
        const std::string first = text(begin, i), second = text(i + 1, end);
        const std::string whole = wording::usual_spelling(first + second);
        const auto is_digit_at = [&](std::size_t k) { return k < i && is_ascii_digit(letters[k].character); };
        const bool unit = first == "m" && (is_digit_at(i - 2) || is_digit_at(i - 3));  // "120 m ống"
        const bool words =
            unit || (i - begin > 1 && usage().knows(first) && end - i > 2 && usage().knows(second));
        const bool marked = std::ranges::any_of(whole, [](char c) { return (c & 0x80) != 0; });
        if (letters[i].character == U' ' && !first.empty() && !second.empty() && !words && marked &&
            usage().knows(whole))
            letters.erase(letters.begin() + static_cast<std::ptrdiff_t>(i--));
        else
            begin = i + 1;
    }
}

struct WordPlace {
    std::size_t begin = 0, end = 0;
    bool number = false;
    bool follows = false;  // nothing but a blank parts it from the word before
};

std::vector<WordPlace> find_words(const std::vector<Letter>& letters) {
    std::vector<WordPlace> words;
    for (std::size_t i = 0; i < letters.size();) {
        const bool number = is_ascii_digit(letters[i].character);
        const auto belongs = [&](const Letter& l) {
            return number ? is_ascii_digit(l.character) : is_alphabetic(l.character);
        };
        const std::size_t begin = i;
        while (i < letters.size() && belongs(letters[i])) ++i;
        if (i == begin) {
            ++i;
            continue;
        }
        const bool follows =
            !words.empty() && words.back().end + 1 == begin && letters[begin - 1].character == U' ';
        words.push_back({begin, i, number, follows});
    }
    return words;
}

bool is_capitalized(std::span<const Letter> letters, const WordPlace& word) {
    return is_uppercase(letters[word.begin].character) &&
           std::ranges::all_of(letters.subspan(word.begin + 1, word.end - word.begin - 1),
                               [](const Letter& l) { return is_lowercase(l.character); });
}

// "Đố Tiến Lợi" under a seal: a line that is somebody's name begins with a family name, and these are few.
void settle_family_name(std::vector<Letter>& letters, const std::vector<WordPlace>& words) {
    constexpr float sure = 0.98f;
    if (words.size() < 3 || words.size() > 5) return;
    const auto is_name = [&](const WordPlace& word) {
        return (word.begin == 0 || word.follows) && is_capitalized(letters, word);
    };
    if (words.back().end != letters.size() || !std::ranges::all_of(words, is_name)) return;
    const std::span first = std::span(letters).first(words.front().end);
    if (std::ranges::all_of(first, [](const Letter& l) { return l.confidence > sure; })) return;
    const std::string text = text_of(first);
    const auto name = wording::find_family_name(text);
    const std::string next =
        text_of(std::span(letters).subspan(words[1].begin, words[1].end - words[1].begin));
    // "Vụ Pháp chế" and "Đường Lê Lợi" are none.
    if (!name || usage().knows(wording::usual_spelling(text), wording::usual_spelling(next))) return;
    const std::u32string settled = to_utf32(*name);
    if (settled.front() != first.front().character) return;
    for (std::size_t i = 0; i < first.size(); ++i) first[i].character = settled[i];
}

// Text typed without any marks, as in payment orders, English and formulas: sense would put some on.
bool is_bare(std::span<const Letter> letters) {
    const auto is_letter = [](const Letter& l) { return is_alphabetic(l.character); };
    const bool equals = std::ranges::find(letters, U'=', &Letter::character) != letters.end();
    const std::ptrdiff_t enough = equals ? 1 : 8;  // a Vietnamese text of that length has one
    return std::ranges::count_if(letters, is_letter) >= enough &&
           std::ranges::none_of(letters, [&](const Letter& l) { return is_letter(l) && l.character > 127; });
}

// "x+ 6 =0": formulas have a blank on both sides of a sign or on none; "+" and "–" can also begin a number.
// In programs "+=" is one sign.
void balance_blanks(std::vector<Letter>& letters) {
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        const bool before = letters[i - 1].character == U' ', after = letters[i + 1].character == U' ';
        const bool between = std::u32string_view(U"=≈≠").contains(letters[i].character);
        const std::size_t place = before ? i + 1 : i;
        const bool joins = letters[i].character == U'+' || letters[i].character == U'–';
        const char32_t beside = letters[before ? i + 1 : i - 1].character;
        if (before == after || (!between && (!joins || before)) ||
            std::u32string_view(U"+-*/<>!=:").contains(beside))
            continue;
        const float x = (letters[place - 1].x + letters[place].x) / 2;
        letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(place), Letter{U' ', x, 1, {}});
    }
}

// "4 • 7": the dot between numbers multiplies them.
void read_products(std::vector<Letter>& letters) {
    const auto is_digit = [&](std::size_t i) {
        return i < letters.size() && is_ascii_digit(letters[i].character);
    };
    for (std::size_t i = 1; i + 1 < letters.size(); ++i) {
        if (letters[i].character != U'•') continue;
        const std::size_t before = letters[i - 1].character == U' ' ? i - 2 : i - 1;
        const std::size_t after = letters[i + 1].character == U' ' ? i + 2 : i + 1;
        if (is_digit(before) && is_digit(after)) letters[i].character = U'·';
    }
}

}  // namespace

char32_t base_letter(char32_t letter) {
    const char32_t base = to_utf32(without_marks(to_utf8(std::u32string_view(&letter, 1)))).front();
    return is_uppercase(letter) && base >= U'a' && base <= U'z' ? base - U'a' + U'A' : base;
}

bool looks_like_small(char32_t letter) {
    return is_uppercase(letter) && std::u32string_view(U"COSUVWXZ").contains(base_letter(letter));
}

void make_small(Letter& letter) {
    letter.character = to_utf32(to_lower(text_of({&letter, 1}))).front();
}

void settle_by_sense(std::vector<Letter>& letters) {
    if (takes_step("formula-blanks")) balance_blanks(letters);
    if (takes_step("products")) read_products(letters);
    if (takes_step("joined-words")) join_words(letters);
    if (takes_step("date-digits")) read_figures(letters);
    const std::vector<WordPlace> words = find_words(letters);
    const bool bare = is_bare(letters);
    const auto spelt = [&](const WordPlace& word) {
        return word.number ? std::string(wording::any_number)
                           : wording::usual_spelling(
                                 text_of(std::span(letters).subspan(word.begin, word.end - word.begin)));
    };
    for (std::size_t n = 0; n < words.size(); ++n) {
        if (words[n].number) continue;
        const std::span word = std::span(letters).subspan(words[n].begin, words[n].end - words[n].begin);
        const std::string before = n > 0 && words[n].follows ? spelt(words[n - 1]) : "";
        const std::string after = n + 1 < words.size() && words[n + 1].follows ? spelt(words[n + 1]) : "";
        const auto sense = [&] {
            const std::string text = spelt(words[n]);
            return usage().follows(before, text) + (after.empty() ? 0 : usage().follows(text, after));
        };
        const bool is_name = n > 0 && words[n].follows && is_capitalized(letters, words[n - 1]) &&
                             is_capitalized(letters, words[n]);
        // Among foreign words a rare Vietnamese one is no more likely than an unknown one.
        if (takes_step("sense") && !bare && (usage().knows(before) || usage().knows(after)))
            for (Letter& letter : word)
                choose_form(letter, sense, is_name ? weight_in_names : weight_in_text);
        const std::string text = spelt(words[n]);
        const bool usual = (!before.empty() && usage().knows(before, text)) ||
                           (!after.empty() && usage().knows(text, after));
        if (usual)
            for (Letter& letter : word)
                if (letter.confidence > fair_chance) letter.confidence = std::max(letter.confidence, settled);
    }
    if (takes_step("family-names")) settle_family_name(letters, words);
}

}  // namespace lumora::ocr
