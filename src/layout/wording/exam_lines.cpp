/*
 * Recognises exam questions and answer options by how a line begins. The parts of a question are
 * views into the text passed in, so that text has to outlive them.
 */
#include "layout/wording/exam_lines.h"

#include <algorithm>

#include "base/text.h"
#include "postprocess/exam_text.h"

namespace lumora::layout {

std::optional<QuestionPrefix> parse_question_prefix(std::string_view text) {
    text = trim(text);
    // The end of the word moves only past characters that are not white space, so it stops right
    // before the first blank. If there is none, as in "Câu12", or the text is empty, it equals the
    // size and there is no question.
    std::size_t word_end = 0, next = 0;
    while (next < text.size() && !is_white_space(next_character(text, next))) word_end = next;
    if (word_end == text.size()) return std::nullopt;
    const std::string word = to_lower(text.substr(0, word_end));
    if (word != "câu" && word != "question") return std::nullopt;

    text = trim(text.substr(word_end));
    // The minimum covers a number that ends the text, where the search finds nothing.
    const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    if (digits == 0) return std::nullopt;
    std::string_view rest = trim(text.substr(digits));
    while (!rest.empty() && std::string_view(").:").contains(rest.front())) rest = trim(rest.substr(1));
    return QuestionPrefix{text.substr(0, digits), rest};
}

std::optional<char> option_letter(std::string_view text) {
    text = trim(text);
    if (const auto letter = parse_mcq_option_letter(text)) return letter;
    // The bracket stays removed for the checks below, so "(D. z" is judged as "D. z".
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

}  // namespace lumora::layout
