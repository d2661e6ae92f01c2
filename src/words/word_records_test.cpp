#include "words/word_records.h"

#include <gtest/gtest.h>

#include <limits>

#include "store/word_flags.h"

namespace lumora {
namespace {

TEST(WordRecords, EvidenceSurvivesTheTrip) {
    const WordConfidenceSample sample{1, 0.97f, 0.85f, WordScoreSource::DigitLetterMix};
    const OcrReadEvidence read{"Hà \"Nội\"", 0.5f, {sample}};
    Line line;
    line.flags = {"ocr-reread-v1:{", format_reread_flag({read, "lý do"})};
    EXPECT_EQ(parse_reread_evidence_flag(line), (OcrRereadEvidence{read, "lý do"}));
}

TEST(WordRecords, ReviewRule) {
    struct Case {
        float score;
        TextStatus status;
        std::vector<std::string> flags;
        bool review;
    };
    const Case cases[] = {
        {0.95f, TextStatus::Auto, {}, false},
        {0.85f, TextStatus::Auto, {}, true},
        {0.85f, TextStatus::Edited, {"word_spans_stale"}, false},
        {0.95f, TextStatus::Auto, {"word_spans_stale"}, true},
        {0.95f, TextStatus::Auto, {"low_confidence"}, true},
        {0, TextStatus::Auto, {"confidence_unavailable"}, false},
        {0, TextStatus::Auto, {"confidence_unavailable", "low_confidence"}, true},
    };
    for (const auto& c : cases) {
        Line line;
        line.score = c.score;
        line.status = c.status;
        line.flags = c.flags;
        EXPECT_EQ(line_needs_review(line, review_threshold), c.review) << &c - cases;
    }
}

TEST(WordRecords, SummaryNamesTheFirstWeakestWord) {
    Line line;
    line.flags = {"word-span:1:5000:0,0,1,1:hai", "word-span:0:5000:0,0,1,1:một",
                  "word-span:2:9500:0,0,1,1:ba"};
    read_word_flags(line);
    const auto summary = summarize_word_spans(line, review_threshold);
    ASSERT_TRUE(summary);
    EXPECT_EQ(summary->weakest_word, "một");
    EXPECT_EQ(summary->low_count, 2u);
    EXPECT_FLOAT_EQ(summary->mean, 0.65f);
    EXPECT_EQ(list_low_confidence_words(line, review_threshold).front().text, "một");
    add_flag(line, flag::confidence_partial);
    EXPECT_FALSE(summarize_word_spans(line, review_threshold));

    const float nan = std::numeric_limits<float>::quiet_NaN();
    EXPECT_EQ(min_valid_confidence(std::vector{nan, 1.5f, 0.7f, -1.0f}), 0.7f);
    EXPECT_EQ(min_valid_confidence({}), std::numeric_limits<float>::infinity());
}

}  // namespace
}  // namespace lumora
