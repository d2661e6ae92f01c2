#pragma once

#include <optional>
#include <string_view>

namespace lumora::layout {

struct QuestionPrefix {
    std::string_view number;
    std::string_view rest;  // what follows the number and its dot or colon
};

// "Câu 12: ..." or "Question 12. ..."
[[nodiscard]] std::optional<QuestionPrefix> parse_question_prefix(std::string_view text);

// 'A' to 'D' of an answer option; like parse_mcq_option_letter(), but "A:" and a bracket
// that was read without its end count too.
[[nodiscard]] std::optional<char> option_letter(std::string_view text);

}  // namespace lumora::layout
