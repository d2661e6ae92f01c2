#include "pdf_ops/redaction/person_names.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "base/text.h"
#include "wording/family_names.h"

namespace lumora::pdf_ops {
namespace {

constexpr std::string_view between_words = " ,.;:()/-";

enum class Letters : std::uint8_t { None, Capital, Capitals, Mixed };  // "Ý", "AN", "An"

std::string_view part(std::string_view text, TextRange range) {
    return text.substr(range.start, range.end - range.start);
}

// None for what is no syllable with a capital.
Letters read_syllable(std::string_view word) {
    constexpr std::size_t longest = 7;  // "Nghiêng"
    std::size_t letters = 0, capitals = 0;
    for (std::size_t at = 0; at < word.size(); ++letters) {
        const char32_t c = next_character(word, at);
        if (letters == 1 && (c == U'\'' || c == U'’')) {  // "K' Brêu", "H'Lốp"
            --letters;
            continue;
        }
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

std::string_view last_word(std::string_view text) {
    text = text.substr(0, text.find_last_not_of(' ') + 1);
    return text.substr(text.find_last_of(between_words) + 1);
}

bool is_in_capitals(std::string_view text, std::size_t start) {
    return read_syllable(text.substr(start, text.find_first_of(between_words, start) - start)) ==
           Letters::Capitals;
}

// "... giao cho Lê An làm ...", "Chủ trì: Lê An"
bool is_person_announced(std::string_view text, std::size_t start) {
    constexpr std::string_view before_people =
        " cho của với là bởi do gặp gọi hệ lạc tên mời nhờ ông bà anh chị em thầy cô chú bác dì cậu cụ "
        "cháu con vợ chồng mẹ cha bố bạn khách sĩ sư trưởng viên đốc tịch ký phán tá úy uý tướng hộ tri "
        "ts ths bs gs pgs ks ls gv mr ms mrs giuse phêrô phaolô gioan antôn đaminh vinhsơn maria anna "
        "têrêsa ";
    std::string_view before = trim(text.substr(0, start));
    if (before.ends_with(':')) return true;
    if (before.ends_with('.')) before.remove_suffix(1);  // "TS. Lê An"
    return before_people.contains(' ' + to_lower(last_word(before)) + ' ');
}

// "Trà" in "Hương Trà Kỳ Sơn", "LƯƠNG" in "BẢNG LƯƠNG CÔNG NHÂN"
bool follows_capital(std::string_view text, std::size_t start) {
    const std::string_view before = text.substr(0, start), last = last_word(before);
    return before.ends_with(' ') && read_syllable(last) >= Letters::Capitals && !is_address_of_person(last);
}

// "TRAN VAN AN", but not "Ban Giám hiệu"
bool lacks_marks(std::string_view name) {
    const std::string_view two = name.substr(0, name.find(' ', name.find(' ') + 1));
    return without_marks(two) == to_lower(two);
}

// "Lê Văn An Giám đốc", "Hồ Sơ": up to the first word that nobody is called.
// `lacks_marks`: or has some that were misread.
TextRange without_other_words(std::string_view text, TextRange name, bool lacks_marks) {
    std::size_t end = name.start;
    bool is_any = false;  // behind "Văn", "Thị" and "A"
    for (const std::string_view word : split_words(text.substr(name.start, name.end - name.start))) {
        if (end > name.start && !is_any && !word.contains('\'') && !word.contains("’") &&
            !wording::is_given_name(word, lacks_marks) && !wording::is_family_name(word, lacks_marks))
            break;
        const std::string small = to_lower(word);
        is_any = end > name.start && (small == "văn" || small == "thị" || small == "a");
        end = static_cast<std::size_t>(word.data() - text.data()) + word.size();
    }
    return {name.start, end};
}

}  // namespace

TextRange read_persons_name(std::string_view text, std::size_t start, std::size_t end) {
    constexpr std::size_t most_words = 6;
    TextRange name{start, start};
    Letters style = Letters::Capital;
    std::size_t words = 0;
    for (std::size_t at = start; words < most_words; ++words) {
        at = std::min(text.find_first_not_of(' ', at), end);
        const std::size_t stop = std::min(text.find_first_of(between_words, at), end);
        const std::string_view word = text.substr(at, stop - at);
        Letters letters = read_syllable(word);
        if (words == 0 && is_misread_family_name(word)) letters = Letters::Mixed;
        if (words == 2 && style == Letters::Mixed && has_family_name(text.substr(name.start)) &&
            is_misread_given_name(word, text.substr(stop)))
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

std::vector<TextRange> find_persons(std::string_view text) {
    std::vector<TextRange> found;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t start = at;
        if (!is_alphabetic(next_character(text, at))) continue;
        at = std::min(text.find_first_of(between_words, start), text.size());
        const std::string_view first = text.substr(start, at - start), next = trim(text.substr(at));
        const bool is_announced = is_person_announced(text, start);
        const bool has_family = has_family_name(text.substr(start));
        if (!is_announced && (!has_family || follows_capital(text, start))) continue;
        // What a family name was misread as, or none that is known: "với Quán Tường Phượng".
        if (!has_family &&
            (is_in_capitals(text, start) || has_family_name(next) ||
             patterns().famous.matches(text.substr(start)) || patterns().title.matches(text.substr(start))))
            continue;
        if (to_lower(first) == first && (!has_family || has_family_name(next)))
            continue;  // "quản lý Lê Bình"
        const TextRange run = read_persons_name(text, start, text.size());
        TextRange name =
            without_other_words(text, run, without_marks(part(text, run)) == to_lower(part(text, run)));
        if (is_in_capitals(text, start) && name.end < run.end) continue;
        const auto words = [&](TextRange range) { return count_words(part(text, range)); };
        const bool ends_phrase = run.end == text.size() || text[run.end] != ' ';
        if (is_announced && has_family && (ends_phrase || words(name) < 2) && words(run) > 2)
            name = run;  // "Đinh Cà Rá"
        if (words(name) > 4 && !patterns().long_name.matches(part(text, name)))
            continue;  // "LÝ LỊCH CHUYÊN GIA"
        if (!is_announced && !wording::find_family_name(first) && patterns().famous.matches(next))
            continue;  // "Trà Thái Nguyên"
        // Two words are often a town, and a family name may be misread.
        if (words(name) < (is_announced && has_family ? 2u : 3u)) continue;
        if (!names_place(text, name)) found.push_back(name);
        at = name.end;
    }
    return found;
}

bool names_place(std::string_view text, TextRange name) {
    const std::string_view before = text.substr(0, name.start), after = text.substr(name.end);
    if (patterns().place_before.matches(before)) return true;
    const auto house = patterns().house_before.find(before);
    const bool counts_rows = house && house->back().empty() && trim(after).empty();  // "1 Lê Văn An"
    return house && !counts_rows && patterns().town_after.matches(after);
}

bool is_persons_name(std::string_view text) {
    text = trim(text);
    const TextRange name = read_persons_name(text, 0, text.size());
    const auto letters = std::ranges::count_if(
        split_words(text), [](std::string_view word) { return count_characters(word) == 1; });
    // "(Ủ)Y BAN NHÂN DÂN", "HỒ SƠ"
    const bool is_heading = to_upper(text) == text &&
                            (text.find(' ') == 1 || without_other_words(text, name, true).end < name.end);
    return name.end - name.start == text.size() && letters < 2 && has_family_name(text) && !is_heading;
}

bool has_family_name(std::string_view name) {
    const std::string_view first = name.substr(0, name.find_first_of(between_words));
    return (wording::is_family_name(first, lacks_marks(name)) || patterns().womans_name.matches(name)) &&
           !patterns().famous.matches(name) && !patterns().title.matches(name);
}

}  // namespace lumora::pdf_ops
