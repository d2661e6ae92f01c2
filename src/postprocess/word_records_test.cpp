#include "postprocess/word_records.h"

#include <gtest/gtest.h>

#include <limits>

namespace lumora {
namespace {

TEST(WordRecords, SpanFlagKeepsColonsAndRefusesDamage) {
    const WordSpan span{2, 0.98765f, 1, 2.25f, 30.5f, 9, "Số:\n12:30"};
    EXPECT_EQ(format_word_span_flag(span), "word-span:2:9877:1.0,2.2,30.5,9.0:Số: 12:30");
    EXPECT_EQ(parse_word_span_flag("word-span:2:20000:1.0,2.2,30.5,9.0:Số: 12:30"),
              (WordSpan{2, 1, 1, 2.2f, 30.5f, 9, "Số: 12:30"}));
    for (const auto damaged : {"word-span:", "word-span:a:1:1,2,3,4:x", "word-span:1:1:1,2,3:x",
                               "word-span:1:1:1,2,nan,4:x", "word-span:1:-1:1,2,3,4:x", "word-bold:1:x"})
        EXPECT_FALSE(parse_word_span_flag(damaged)) << damaged;
}

TEST(WordRecords, ScoresAndEvidenceSurviveTheTrip) {
    const WordConfidenceSample sample{1, 0.97f, 0.85f, WordScoreSource::DigitLetterMix};
    const std::vector<std::string> flags{"bold", "word-score-v1:0:1:1:other", format_word_score_flag(sample)};
    EXPECT_EQ(flags[2], "word-score-v1:1:0.9700000:0.8500000:digit-letter-mix");
    EXPECT_EQ(collect_word_scores(flags), std::vector{sample});

    const OcrReadEvidence read{"Hà \"Nội\"", 0.5f, {sample}};
    Line line;
    line.flags = {"ocr-reread-v1:{", format_reread_flag({read, "lý do"})};
    EXPECT_EQ(parse_reread_evidence_flag(line), (OcrRereadEvidence{read, "lý do"}));
    for (const auto selected : {std::optional<std::uint64_t>(0), std::optional<std::uint64_t>()}) {
        const OcrRetryEvidence evidence{read, {read, read}, selected};
        line.flags = {format_retry_flag(flag::retry_prefix, evidence)};
        EXPECT_EQ(parse_retry_evidence_flag(line), evidence);
    }
}

TEST(WordRecords, ReviewRule) {
    struct Case {
        float score;
        std::string status;
        std::vector<std::string> flags;
        bool review;
    };
    const Case cases[] = {
        {0.95f, "auto", {}, false},
        {0.85f, "auto", {}, true},
        {0.85f, "edited", {"word_spans_stale"}, false},
        {0.95f, "auto", {"word_spans_stale"}, true},
        {0.95f, "auto", {"low_confidence"}, true},
        {0, "auto", {"confidence_unavailable"}, false},
        {0, "auto", {"confidence_unavailable", "low_confidence"}, true},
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
    const auto summary = summarize_word_spans(line, review_threshold);
    ASSERT_TRUE(summary);
    EXPECT_EQ(summary->weakest_word, "hai");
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
