#include "wording/exam_text.h"

#include <algorithm>
#include <string>

#include "base/phrases.h"
#include "base/text.h"
#include "wording/folding.h"

namespace lumora::wording {
namespace {

bool is_option_letter(char c) {
    return c >= 'A' && c <= 'D';
}

bool begins_with_digit(std::string_view text) {
    const std::string_view rest = trim(text);
    return !rest.empty() && is_ascii_digit(static_cast<unsigned char>(rest.front()));
}

}  // namespace

std::optional<char> parse_mcq_option_letter(std::string_view text) {
    const std::string_view t = trim(text);
    if (t.size() >= 2 && is_option_letter(t[0]) && (t[1] == '.' || t[1] == ')'))
        return begins_with_digit(t.substr(2)) ? std::nullopt : std::optional(t[0]);
    if (t.size() >= 3 && t[0] == '(' && is_option_letter(t[1]) && t[2] == ')')
        return begins_with_digit(t.substr(3)) ? std::nullopt : std::optional(t[1]);
    return std::nullopt;
}

bool is_exam_prompt_text(std::string_view text) {
    const std::string_view t = trim(text);
    if (t.empty()) return false;
    if (t.ends_with('?') || t.contains("___") || t.contains("....")) return true;
    std::string upper(1, ' ');  // so that a phrase at the start also follows a space
    upper += folded(t);
    return contains_any(upper, {" QUESTION ",
                                "QUESTIONS ",
                                "MARK THE LETTER",
                                "INDICATE THE WORD",
                                "INDICATE THE SENTENCE",
                                "CHOOSE THE BEST",
                                "CHOOSE THE CORRECT",
                                "READ THE FOLLOWING",
                                "FILL IN EACH BLANK",
                                "FILL IN THE BLANK",
                                "COMPLETE THE SENTENCE",
                                "CIRCLE THE ",
                                "UNDERLINED PART",
                                "CLOSEST IN MEANING",
                                "OPPOSITE IN MEANING",
                                "STRESS PATTERN",
                                "ANSWER SHEET",
                                "PART I",
                                "PART II",
                                "PART III",
                                "PART IV",
                                "SECTION A",
                                "SECTION B",
                                " CÂU "});
}

bool is_exam_or_official_masthead(std::string_view text) {
    return contains_any(text, {"SỞ GIÁO DỤC", "SỞ GD&ĐT", "SỞ GDĐT", "PHÒNG GIÁO DỤC", "PHÒNG GD&ĐT",
                               "BỘ GIÁO DỤC", "TRƯỜNG THPT", "TRƯỜNG THCS"}) ||
           contains_any(folded(text), {"ĐỀ THI",
                                       "ĐỀ KIỂM TRA",
                                       "ĐỀ CHÍNH THỨC",
                                       "ĐỀ MINH HỌA",
                                       "KỲ THI",
                                       "KIỂM TRA HỌC KỲ",
                                       "MÔN: TIẾNG ANH",
                                       "MÔN THI",
                                       "MÃ ĐỀ",
                                       "THỜI GIAN LÀM BÀI",
                                       "SỐ BÁO DANH",
                                       "HỌ, TÊN THÍ SINH",
                                       "HỌ VÀ TÊN THÍ SINH",
                                       "CỘNG HÒA XÃ HỘI",
                                       "ĐỘC LẬP - TỰ DO",
                                       "EXAMINATION",
                                       "MIDTERM TEST",
                                       "FINAL TEST",
                                       "ENGLISH TEST",
                                       "STUDENT NAME",
                                       "STUDENT'S NAME",
                                       "TIME ALLOWED"});
}

std::optional<QuestionPrefix> parse_question_prefix(std::string_view text) {
    text = trim(text);
    std::size_t word_end = 0, next = 0;
    while (next < text.size() && !is_white_space(next_character(text, next))) word_end = next;
    if (word_end == text.size()) return std::nullopt;
    const std::string word = to_lower(text.substr(0, word_end));
    if (word != "câu" && word != "question") return std::nullopt;

    text = trim(text.substr(word_end));
    const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    if (digits == 0) return std::nullopt;
    std::string_view rest = trim(text.substr(digits));
    while (!rest.empty() && std::string_view(").:").contains(rest.front())) rest = trim(rest.substr(1));
    return QuestionPrefix{text.substr(0, digits), rest};
}

std::optional<char> option_letter(std::string_view text) {
    text = trim(text);
    if (const auto letter = parse_mcq_option_letter(text)) return letter;
    if (text.starts_with('(')) {
        text.remove_prefix(1);
        if (const auto letter = parse_mcq_option_letter(text)) return letter;
    }
    if (text.size() < 2 || text[0] < 'A' || text[0] > 'D') return std::nullopt;
    // "A. 0,5 kWh" is an answer, "A.1" the number of a section.
    const bool marked =
        text[1] == ':' || text.substr(1).starts_with(". ") || text.substr(1).starts_with(") ");
    return marked ? std::optional(text[0]) : std::nullopt;
}

}  // namespace lumora::wording
