#include "wording/exam_text.h"

#include <gtest/gtest.h>

namespace lumora::wording {

TEST(ExamText, ReadsOptionLetters) {
    const std::pair<const char*, std::optional<char>> cases[] = {
        {"  A. Hà Nội", 'A'}, {"B)", 'B'},  {"(C) y", 'C'}, {"A.5", {}}, {"(B) 12 cm", {}},
        {"E. x", {}},         {"a. x", {}}, {"D", {}},      {"", {}},    {"Ấ. x", {}},
    };
    for (const auto& [text, letter] : cases) EXPECT_EQ(parse_mcq_option_letter(text), letter) << text;
}

TEST(ExamText, KnowsPrompts) {
    for (const char* text : {"Câu 3: Chọn", "Question 5", "Thủ đô ở đâu?", "She ___ home", "Đọc câu 5"})
        EXPECT_TRUE(is_exam_prompt_text(text)) << text;
    for (const char* text : {"", "Yêu cầu chung", "Subquestion 5", "Tổng cộng"})
        EXPECT_FALSE(is_exam_prompt_text(text)) << text;
}

TEST(ExamText, ReadQuestionsAndOptions) {
    struct Case {
        const char* text;
        const char* number;  // null: no question
        const char* rest;
    };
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
        ASSERT_EQ(question.has_value(), c.number != nullptr);
        if (question) {
            EXPECT_EQ(question->number, c.number);
            EXPECT_EQ(question->rest, c.rest);
        }
    }
    const std::pair<const char*, std::optional<char>> options[] = {
        {"(C) y", 'C'}, {"(D. z", 'D'}, {"A:", 'A'}, {"A. 5", 'A'}, {"A.5", {}}, {"a. x", {}}, {"E. x", {}},
    };
    for (const auto& [text, letter] : options) EXPECT_EQ(option_letter(text), letter) << text;
}

}  // namespace lumora::wording
