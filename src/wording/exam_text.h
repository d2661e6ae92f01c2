#pragma once

#include <optional>
#include <string_view>

// What marks the lines of an exam paper.
namespace lumora::wording {

// The letter 'A' to 'D' of an answer option ("A. ", "B)", "(C)") that opens the text.
// An option whose answer begins with a digit gives none: "A. 12" may as well be a number.
[[nodiscard]] std::optional<char> parse_mcq_option_letter(std::string_view text);

// A question or an instruction of an exam, or a blank to fill in.
[[nodiscard]] bool is_exam_prompt_text(std::string_view text);

// Whether a text holds a phrase from the head of an exam paper or an official letter.
// Offices stand there in capitals, unlike in a list of them.
[[nodiscard]] bool is_exam_or_official_masthead(std::string_view text);

struct QuestionPrefix {
    std::string_view number;
    std::string_view rest;  // what follows the number and its dot or colon
};

// "Câu 12: ..." or "Question 12. ..."
[[nodiscard]] std::optional<QuestionPrefix> parse_question_prefix(std::string_view text);

// 'A' to 'D' of an answer option; like parse_mcq_option_letter(), but "A:" and a bracket
// that was read without its end count too.
[[nodiscard]] std::optional<char> option_letter(std::string_view text);

}  // namespace lumora::wording
