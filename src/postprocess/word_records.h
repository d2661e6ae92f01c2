#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "store/line_flags.h"

// What the recognition knows of each word travels in the flags of its line, as text. This
// is the one home of their form.
//
//   word-span:{index}:{confidence x 10000}:{x0},{y0},{x1},{y1}:{text}
//   word-score-v1:{index}:{raw}:{adjusted}:{engine|digit-letter-mix}
//   word-count:{count}
//   word-bold:{index}:{text}, word-italic:{index}:{text}
//
// One record is about the line itself, the short rule drawn below it:
//
//   rule-below:{x0},{y0},{x1},{y1}
namespace lumora {

struct WordSpan {
    std::uint64_t word_idx = 0;
    float confidence = 0;  // the adjusted score, 0 to 1
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    std::string text;
    [[nodiscard]] Box box() const { return {x0, y0, x1, y1}; }
    bool operator==(const WordSpan&) const = default;
};

enum class WordScoreSource { Engine, DigitLetterMix };

struct WordConfidenceSample {
    std::uint64_t word_idx = 0;
    float raw_score = 0;
    float adjusted_score = 0;
    WordScoreSource source = WordScoreSource::Engine;
    bool operator==(const WordConfidenceSample&) const = default;
};

struct OcrReadEvidence {
    std::string text;
    float score = 0;
    std::vector<WordConfidenceSample> words;
    bool operator==(const OcrReadEvidence&) const = default;
};

struct OcrRereadEvidence {
    OcrReadEvidence rejected;
    std::string reason;
    bool operator==(const OcrRereadEvidence&) const = default;
};

struct OcrRetryEvidence {
    OcrReadEvidence first;
    std::vector<OcrReadEvidence> retries;
    std::optional<std::uint64_t> selected_retry;  // into `retries`; none: the first reading was kept
    bool operator==(const OcrRetryEvidence&) const = default;
};

[[nodiscard]] std::optional<WordSpan> parse_word_span_flag(std::string_view flag);
[[nodiscard]] std::string format_word_span_flag(const WordSpan& span);
[[nodiscard]] std::string format_word_score_flag(const WordConfidenceSample& sample);

[[nodiscard]] std::string format_rule_below_flag(const Box& rule);
[[nodiscard]] std::optional<Box> parse_rule_below_flag(const Line& line);

// In the order of the flags; malformed records are skipped.
[[nodiscard]] std::vector<WordSpan> collect_word_spans(std::span<const std::string> flags);
[[nodiscard]] std::vector<WordConfidenceSample> collect_word_scores(std::span<const std::string> flags);

// Brings a line with all its boxes to other coordinates, as from a part of a page to the page.
void map_line(Line& line, const std::function<Point(Point)>& map);

// All that the flags of a line say of one word. Its place in a list is its index.
struct WordRecord {
    std::optional<WordSpan> span;
    std::optional<WordConfidenceSample> score;
    std::optional<std::string> bold;  // the word's text; the style is void once it differs
    std::optional<std::string> italic;
};

// Moves the word records out of the flags and back, for changes that join, split or shift
// words. put_word_records numbers them by their place in the list.
[[nodiscard]] std::vector<WordRecord> take_word_records(Line& line);
void put_word_records(Line& line, std::span<const WordRecord> records);

// The same for the number of words that the engine reported.
[[nodiscard]] std::optional<std::uint64_t> take_word_count(Line& line);
void put_word_count(Line& line, std::uint64_t count);

// The smallest finite value within 0 to 1; infinity when there is none.
[[nodiscard]] float min_valid_confidence(std::span<const float> values);

// The words below the threshold; none for an edited line or stale word records.
[[nodiscard]] std::vector<WordSpan> list_low_confidence_words(const Line& line, float threshold);

struct WordSpanSummary {
    std::string weakest_word;
    std::uint64_t word_count = 0;
    std::uint64_t low_count = 0;
    float mean = 0;
    float lowest = 0;
};

// None when the word records don't cover the line.
[[nodiscard]] std::optional<WordSpanSummary> summarize_word_spans(const Line& line, float threshold);

[[nodiscard]] std::string format_retry_flag(std::string_view prefix, const OcrRetryEvidence& evidence);
[[nodiscard]] std::string format_reread_flag(const OcrRereadEvidence& evidence);
// From the first flag that parses.
[[nodiscard]] std::optional<OcrRereadEvidence> parse_reread_evidence_flag(const Line& line);
[[nodiscard]] std::optional<OcrRetryEvidence> parse_retry_evidence_flag(const Line& line);

}  // namespace lumora
