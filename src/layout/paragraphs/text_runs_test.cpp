#include "layout/paragraphs/text_runs.h"

#include <gtest/gtest.h>

#include "store/word_flags.h"

namespace lumora::layout {
namespace {

struct Source {
    const char* text;
    std::vector<std::string> flags;
};

using Runs = std::vector<TextRun>;

}  // namespace

TEST(TextRuns, FollowLineAndWordStyles) {
    constexpr std::size_t whole = 1000;
    struct Case {
        const char* name;
        std::vector<Source> lines;
        std::size_t first_length;
        TextStyle style;
        Runs runs;
    };
    const Case cases[] = {
        {"no lines", {}, 0, {}, {}},
        {"all bold", {{"Điều 1", {"bold"}}}, whole, {true, false}, {}},
        {"half bold",
         {{"ab", {"bold"}}, {" cd ", {}}},
         whole,
         {true, false},
         {{2, true, false}, {5, false, false}}},
        {"a third bold",
         {{"ab", {"bold"}}, {"cd", {}}, {"ef", {}}},
         whole,
         {},
         {{2, true, false}, {8, false, false}}},
        {"one word",
         {{"Quy trình chuyển giao hàng hóa", {"word-bold:2:chuyển"}}},
         whole,
         {},
         {{10, false, false}, {19, true, false}, {35, false, false}}},
        {"a name has one style",
         {{"Phạm Thu Hường", {"word-bold:0:Phạm", "word-bold:1:Thu"}}},
         whole,
         {},
         {{19, true, false}, {19, false, false}}},
        {"short words go with their neighbours, markers stand out",
         {{"A. Thép cuộn phi 6 loại tốt", {"word-bold:0:A.", "word-bold:4:6"}}},
         whole,
         {},
         {{2, true, false}, {34, false, false}}},
        {"a short answer is no part of its letter",
         {{"A. 12 B. 15", {"word-bold:0:A.", "word-bold:2:B."}}},
         whole,
         {},
         {{2, true, false}, {5, false, false}, {8, true, false}, {11, false, false}}},
        {"a number may be bold",
         {{"danh muc 02 thu tuc", {"word-bold:2:02"}}},
         whole,
         {},
         {{8, false, false}, {11, true, false}, {19, false, false}}},
        {"last word: an empty run after it",
         {{"abc def", {"word-italic:1:def"}}},
         whole,
         {},
         {{3, false, false}, {7, false, true}, {7, false, false}}},
        {"corrected word", {{"a b", {"word-bold:1:c"}}}, whole, {}, {}},
        {"marker cut off",
         {{"1. Nội dung gồm ba phần", {"word-bold:0:1.", "word-bold:1:Nội"}}},
         26,
         {},
         {{5, true, false}, {26, false, false}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<Line> lines;
        for (const Source& source : c.lines) {
            lines.push_back({.text = source.text, .flags = source.flags});
            read_word_flags(lines.back());
        }
        std::vector<const Line*> pointers;
        for (const Line& line : lines) pointers.push_back(&line);
        EXPECT_EQ(count_bold_lines(pointers), c.style);
        EXPECT_EQ(build_paragraph_runs(pointers, c.first_length), c.runs);
    }
}

}  // namespace lumora::layout
