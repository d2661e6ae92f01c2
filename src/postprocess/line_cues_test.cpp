#include "postprocess/line_cues.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(LineCues, ReadsWordStyles) {
    EXPECT_EQ(parse_word_style_flag("word-bold:3:Số: 12"), (WordStyle{"Số: 12", 3, "word-bold"}));
    EXPECT_EQ(parse_word_style_flag("word-italic:+0:"), (WordStyle{"", 0, "word-italic"}));
    for (const char* flag : {"word-bold:3", "word-bold::x", "word-bold:+:x", "word-bold:-1:x",
                             "word-bold:1a:x", "word-span:1:x", "word-bold:99999999999999999999:x", "bold"})
        EXPECT_FALSE(parse_word_style_flag(flag)) << flag;
}

}  // namespace lumora
