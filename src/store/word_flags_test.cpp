#include "store/word_flags.h"

#include <gtest/gtest.h>

namespace lumora {

TEST(WordFlags, ReadsWordStyles) {
    EXPECT_EQ(parse_word_style_flag("word-bold:3:Số: 12"), (WordStyle{"Số: 12", 3, "word-bold"}));
    EXPECT_EQ(parse_word_style_flag("word-italic:+0:"), (WordStyle{"", 0, "word-italic"}));
    for (const char* flag : {"word-bold:3", "word-bold::x", "word-bold:+:x", "word-bold:-1:x",
                             "word-bold:1a:x", "word-span:1:x", "word-bold:99999999999999999999:x", "bold"})
        EXPECT_FALSE(parse_word_style_flag(flag)) << flag;
}

TEST(WordFlags, SpanFlagKeepsColonsAndRefusesDamage) {
    const WordSpan span{2, 0.98765f, 1, 2.25f, 30.5f, 9, "Số:\n12:30"};
    EXPECT_EQ(format_word_span_flag(span), "word-span:2:9877:1.0,2.2,30.5,9.0:Số: 12:30");
    EXPECT_EQ(parse_word_span_flag("word-span:2:20000:1.0,2.2,30.5,9.0:Số: 12:30"),
              (WordSpan{2, 1, 1, 2.2f, 30.5f, 9, "Số: 12:30"}));
    for (const auto damaged : {"word-span:", "word-span:a:1:1,2,3,4:x", "word-span:1:1:1,2,3:x",
                               "word-span:1:1:1,2,nan,4:x", "word-span:1:-1:1,2,3,4:x", "word-bold:1:x"})
        EXPECT_FALSE(parse_word_span_flag(damaged)) << damaged;
}

TEST(WordFlags, LeaveAndReturnToALine) {
    const std::vector<std::string> stored{"word-span:0:9000:0.0,0.0,1.0,1.0:Hà",
                                          "word-score-v1:0:0.9700000:0.8500000:digit-letter-mix",
                                          "word-span:1:9000:2.0,0.0,3.0,1.0:Nội",
                                          "word-count:2",
                                          "rule-below:1.0,2.0,3.0,4.0",
                                          "word-bold:1:Nội",
                                          "bold",
                                          "word-score-v1:0:1:1:other",
                                          "word-span:damaged"};
    Line line;
    line.flags = stored;
    read_word_flags(line);
    EXPECT_EQ(line.flags.size(), 3u);
    ASSERT_EQ(line.words.size(), 2u);
    EXPECT_EQ(line.words[0].score->source, WordScoreSource::DigitLetterMix);
    EXPECT_EQ(stored_flags(line), stored);

    line.flags = {"ocr-retry-v1:{\"first\":{}}", "ocr_retry_disagreement", "bold"};  // of an older page
    read_word_flags(line);
    EXPECT_EQ(line.flags, (std::vector<std::string>{"low_confidence", "bold"}));
}

}  // namespace lumora
