#include "words/text_cleaner.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "words/pattern.h"
#include "words/word_alignment.h"
#include "words/word_records.h"

namespace lumora {
namespace {

using Match = Pattern::Match;
using Repair = std::optional<std::string>;

// Digits as recognition reads them: letters of the same shape stand between them.
bool is_misread_digit(char c) {
    return c == 'O' || c == 'o' || c == 'l' || c == 'I';
}

std::string to_digits(std::string_view text) {
    std::string digits(text);
    for (char& c : digits)
        if (is_misread_digit(c)) c = c == 'O' || c == 'o' ? '0' : '1';
    return digits;
}

// No fewer digits than letters of their shape: "2O23", but not "Ill".
bool is_mostly_digits(std::string_view text) {
    return std::ranges::count_if(text, is_ascii_digit) >= std::ranges::count_if(text, is_misread_digit);
}

int number(std::string_view digits) {
    int value = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return value;
}

bool is_real_date(std::string_view day, std::string_view month, std::string_view year) {
    return number(day) >= 1 && number(day) <= 31 && number(month) >= 1 && number(month) <= 12 &&
           number(year) >= 1900 && number(year) <= 2100;
}

std::string without_blanks(std::string_view text) {
    return join(split_words(text), "");
}

// "ngày 15tháng8 năm2O23"
Repair repair_long_date(const Match& m) {
    const auto day = to_digits(m[2]), month = to_digits(m[4]), year = to_digits(m[6]);
    if (!is_mostly_digits(std::string(m[2]) + std::string(m[4]) + std::string(m[6]))) return std::nullopt;
    if (!is_real_date(day, month, year)) return std::nullopt;
    return join({m[1], day, m[3], month, m[5], year}, " ");
}

// "ngày20 tháng 02", where a line ends inside the date
Repair repair_date_blanks(const Match& m) {
    const int limit = to_lower(m[1]) == "ngày" ? 31 : 12;
    if (number(m[2]) < 1 || number(m[2]) > limit) return std::nullopt;
    return join({m[1], m[2], m[3]}, " ");
}

// "15 / 08/ 2023"
Repair repair_short_date(const Match& m) {
    const auto day = to_digits(m[1]), month = to_digits(m[2]), year = to_digits(m[3]);
    if (!is_mostly_digits(std::string(m[1]) + std::string(m[2]) + std::string(m[3]))) return std::nullopt;
    if (!is_real_date(day, month, year)) return std::nullopt;
    return day + "/" + month + "/" + year;
}

// "Số: l2 /QD - UBND"
Repair repair_document_number(const Match& m) {
    if (!is_mostly_digits(m[2])) return std::nullopt;
    std::string type(m[4]);
    if (type == "QD") type = "QĐ";
    if (type == "ND" && without_blanks(m[5]) == "-CP") type = "NĐ";
    return std::string(m[1]) + to_digits(m[2]) + without_blanks(m[3]) + type + without_blanks(m[5]);
}

// "5 m2", "5 m°"
Repair repair_area(const Match& m) {
    return std::string(m[1]) + (m[2] == "3" ? "³" : "²");
}

// "250.000 .000 đồng". A blank behind a stop is only wrong before a group that no number
// starts with: "1. 250.000 đồng" is the first point of a list.
Repair repair_amount(const Match& m) {
    if (!is_mostly_digits(m[0])) return std::nullopt;
    return to_digits(without_blanks(m[0]));
}

bool looks_phonetic(std::string_view content) {
    static const Pattern signs("[əɪʊʌæɒɔɑɜʃʒθðŋˈˌː]|^['’]\\pL|['’]\\pL{3}|[aeiou3]:|d3\\pL");
    return signs.matches(content);
}

// "/'tf3:tf/"
Repair repair_phonetics(const Match& m) {
    const bool slashes = m[1] == "/" && m[3] == "/", brackets = m[1] == "[" && m[3] == "]";
    if ((!slashes && !brackets) || !looks_phonetic(m[2])) return std::nullopt;
    const std::u32string old = to_utf32(m[2]);
    std::u32string text = old;
    const auto at = [&](std::size_t i) { return i < old.size() ? old[i] : U'\0'; };
    for (std::size_t i = 0; i < old.size(); ++i) {
        const char32_t next = at(i + 1), previous = i > 0 ? old[i - 1] : U'\0';
        if ((old[i] == U'\'' || old[i] == U'’') && is_alphabetic(next)) text[i] = U'ˈ';
        if (old[i] == U':' && std::u32string_view(U"aeiou3ɑɔɜə").contains(previous)) text[i] = U'ː';
        if (old[i] == U'3' && (next == U':' || next == U'ː')) text[i] = U'ɜ';
        if (old[i] == U'3' && previous == U'd') text[i] = U'ʒ';
        if (old[i] == U'f' && previous == U't') text[i] = U'ʃ';
    }
    return std::string(m[1]) + to_utf8(text) + std::string(m[3]);
}

struct Rule {
    Pattern pattern;
    Repair (*repair)(const Match&);

    [[nodiscard]] std::string apply(std::string_view text) const { return pattern.replace(text, repair); }
};

#define DIGIT "[0-9OolI]"
#define WORD_START "(?<![\\pL\\pN])"
#define WORD_END "(?![\\pL\\pN])"

std::vector<Rule> text_rules() {
    return {
        {Pattern("(?i)" WORD_START "(ngày) {0,2}(?-i:(" DIGIT "{1,2})) {0,2}(tháng) {0,2}(?-i:(" DIGIT
                 "{1,2})) {0,2}(năm) {0,2}(?-i:(" DIGIT "{4}))" WORD_END),
         repair_long_date},
        {Pattern("(?i)" WORD_START "(ngày) {0,2}([0-9]{1,2}) {0,2}(tháng)" WORD_END), repair_date_blanks},
        {Pattern("(?i)" WORD_START "(tháng) {0,2}([0-9]{1,2}) {0,2}(năm)" WORD_END), repair_date_blanks},
        {Pattern("(?<![\\pL\\pN/.,-])(?<!/ )(" DIGIT "{1,2}) ?/ ?(" DIGIT "{1,2}) ?/ ?(" DIGIT
                 "{4})(?! ?/|-\\pL|[\\pL\\pN])"),
         repair_short_date},
        {Pattern(WORD_START "((?:[Ss]ố|SỐ|So) ?:? ?)(" DIGIT "{1,6})( ?/ ?(?:[0-9]{4} ?/ ?)?)"
                            "(QĐ|QD|NĐ|ND|NQ|CT|TTr|TTLT|TT|TB|KH|BC|CV|HĐND|HĐLĐ|HĐ|HD|GM|GP|CĐ|VBHN|UBND)"
                            "( ?- ?(?:UBND|HĐND|CP|TTg|VPCP|BTC|BTP|BYT|BNV|BCA|BQP|BCT|BXD|TW)" WORD_END
                            ")?" WORD_END),
         repair_document_number},
        {Pattern("(?<=[0-9] |[0-9]|\\pL\\pL/|đ/)([kcdm]?m)([23°])(?![\\pL\\pN])"), repair_area},
        {Pattern("(?<![\\pL\\pN.,])" DIGIT "{1,3}(?:(?: ?\\.| ?\\. (?=[0Oo]))" DIGIT
                 "{3})+(?= ?(?:đồng|VNĐ|VND|đ)" WORD_END ")"),
         repair_amount},
    };
}

Rule phonetic_rule() {
    return {Pattern("(?<![^\\s(,;])([/\\[])((?!:)[a-zA-Z3əɪʊʌæɒɔɑɜʃʒθðŋˈˌː:'’().]{2,24}(?<!['’]))([/"
                    "\\]])(?![^\\s),;.:?!])"),
            repair_phonetics};
}

// The phonetics of an English word stand beside the word.
std::string repair_phonetics_in(const Rule& rule, const std::string& text) {
    const bool possible = text.find_first_of("/[") != std::string::npos && count_words(text) > 1;
    return possible ? rule.apply(text) : text;
}

}  // namespace

struct CleanerPatterns::Impl {
    std::vector<Rule> rules = text_rules();
    Rule phonetics = phonetic_rule();
    // Masses m1 and m2 of an exercise are no areas.
    Pattern numbered_masses{"m1" WORD_END};
};

CleanerPatterns build_cleaner_patterns() {
    return CleanerPatterns(std::make_shared<const CleanerPatterns::Impl>());
}

namespace {

std::string clean_text(const CleanerPatterns::Impl& patterns, std::string text) {
    // The letter eth, which looks like Đ, exists in neither Vietnamese nor English.
    for (std::size_t i; (i = text.find("Ð")) != std::string::npos;) text.replace(i, 2, "Đ");
    // Every other repair needs a digit or a phonetic bracket: most lines have none.
    if (text.find_first_of("0123456789/[") == std::string::npos) return text;
    const bool masses = patterns.numbered_masses.matches(text);
    for (const Rule& rule : patterns.rules)
        if (rule.repair != repair_area || !masses) text = rule.apply(text);
    return repair_phonetics_in(patterns.phonetics, text);
}

void replace_text(Line& line, std::string text) {
    if (text == line.text) return;
    move_word_records(line, text);
    line.text = std::move(text);
}

}  // namespace

void clean_ocr_lines(const CleanerPatterns& patterns, Line& line, float threshold) {
    if (line.status == TextStatus::Edited) return;
    replace_text(line, clean_text(*patterns, line.text));
    remove_flag(line, flag::low_confidence);
    if (!has_flag(line, flag::confidence_unavailable) && line.score < threshold)
        add_flag(line, flag::low_confidence);
}

std::vector<Page> repair_ipa_in_lines(std::vector<Page> pages) {
    static const Rule rule = phonetic_rule();
    for (Page& page : pages)
        for (Line& line : page.lines)
            if (line.status != TextStatus::Edited) replace_text(line, repair_phonetics_in(rule, line.text));
    return pages;
}

}  // namespace lumora
