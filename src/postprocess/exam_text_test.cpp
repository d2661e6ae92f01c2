#include "postprocess/exam_text.h"

#include <gtest/gtest.h>

namespace lumora {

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

}  // namespace lumora
