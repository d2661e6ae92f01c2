/*
 * Checks question prefixes and option letters against tables of texts, among them near misses that
 * must give nothing.
 */
#include "layout/wording/exam_lines.h"

#include <gtest/gtest.h>

namespace lumora::layout {

TEST(ExamLines, ReadQuestionsAndOptions) {
    struct Case {
        const char* text;
        const char* number;  // null: no question
        const char* rest;
    };
    // Case and outer blanks do not matter, but a blank before the number does, and the number must
    // be in digits.
    const Case questions[] = {
        {"Câu 12: A. Hà Nội", "12", "A. Hà Nội"},
        {" CÂU 7. ", "7", ""},
        {"QUESTION 3", "3", ""},
        {"Câu12", nullptr, nullptr},
        {"Câu một", nullptr, nullptr},
        {"Câu", nullptr, nullptr},
    };
    for (const Case& c : questions) {
        SCOPED_TRACE(c.text);
        const auto question = parse_question_prefix(c.text);
        // Ends the test on a mismatch, so the null pointers of a case are never compared with a
        // string.
        ASSERT_EQ(question.has_value(), c.number != nullptr);
        if (question) {
            EXPECT_EQ(question->number, c.number);
            EXPECT_EQ(question->rest, c.rest);
        }
    }
    // "(D. z" lacks its closing bracket and still counts. "A.5" has no blank after the dot, "a" is
    // a small letter and "E" lies beyond D.
    const std::pair<const char*, std::optional<char>> options[] = {
        {"(C) y", 'C'}, {"(D. z", 'D'}, {"A:", 'A'}, {"A. 5", 'A'}, {"A.5", {}}, {"a. x", {}}, {"E. x", {}},
    };
    for (const auto& [text, letter] : options) EXPECT_EQ(option_letter(text), letter) << text;
}

}  // namespace lumora::layout
