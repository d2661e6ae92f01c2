#include "layout/page/pen_marks.h"

#include <gtest/gtest.h>

#include "layout/model/test_lines.h"

namespace lumora::layout {

TEST(PenMarks, TakesInitialsOffTheEndOfAText) {
    struct Case {
        const char* text;
        float score;
        const char* expected;
    };
    const Case cases[] = {
        {"thi hành Quyết định này./.-> –", 0.46f, "thi hành Quyết định này./."},
        {"thi hành Quyết định này./. 04", 0.41f, "thi hành Quyết định này./."},
        {"thi hành Quyết định này./t", 0.36f, "thi hành Quyết định này./."},
        {"thi hành Quyết định này./. 0%", 0.74f, "thi hành Quyết định này./."},
        {"thi hành Quyết định này./. 04", 0.95f, "thi hành Quyết định này./. 04"},
        {"Ngày sinh: .../.../....", 0.4f, "Ngày sinh: .../.../...."},
        {"mục 2./ và các mục sau đó", 0.4f, "mục 2./ và các mục sau đó"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        Line line = text_line(c.text, 300, 800, 1200);
        line.score = c.score;
        drop_initials(line);
        EXPECT_EQ(line.text, c.expected);
    }
}

TEST(PenMarks, TellsStrokesOfThePenFromLetters) {
    struct Case {
        const char* text;
        float height;  // in lines
        bool expected;
    };
    const Case cases[] = {{"V", 4, true}, {"7", 4, true}, {"7", 1.5f, false}, {"Điều", 4, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        Line line = text_line(c.text, 1200, 800, 1240);
        line.polygon = box_polygon({1200, 800, 1240, 800 + 40 * c.height});
        EXPECT_EQ(is_signature(line, {&line, 1}, 40), c.expected);
    }
}

}  // namespace lumora::layout
