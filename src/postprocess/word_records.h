#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "store/records.h"

// What the recognition knows of each word travels in the flags of its line, as text. This
// is the one home of their form.
//
//   word-span:{index}:{confidence x 10000}:{x0},{y0},{x1},{y1}:{text}
//   word-score-v1:{index}:{raw}:{adjusted}:{engine|digit-letter-mix}
//   word-count:{count}
//   word-bold:{index}:{text}, word-italic:{index}:{text}
namespace lumora {

// A line whose weakest word lies below this is shown for review.
inline constexpr float review_threshold = 0.9f;

namespace flag {
inline constexpr std::string_view bold = "bold";
inline constexpr std::string_view italic = "italic";
inline constexpr std::string_view low_confidence = "low_confidence";
inline constexpr std::string_view confidence_unavailable = "confidence_unavailable";
inline constexpr std::string_view confidence_partial = "confidence_partial";
inline constexpr std::string_view word_spans_stale = "word_spans_stale";
inline constexpr std::string_view ocr_retry_disagreement = "ocr_retry_disagreement";
inline constexpr std::string_view ocr_region_changed = "ocr_region_changed";
inline constexpr std::string_view ocr_reread_kept_previous = "ocr_reread_kept_previous";
inline constexpr std::string_view word_span_prefix = "word-span:";
inline constexpr std::string_view word_score_prefix = "word-score-v1:";
inline constexpr std::string_view word_count_prefix = "word-count:";
inline constexpr std::string_view word_bold_prefix = "word-bold:";
inline constexpr std::string_view word_italic_prefix = "word-italic:";
inline constexpr std::string_view retry_prefix = "ocr-retry-v1:";
inline constexpr std::string_view retry_fragment_prefix = "ocr-retry-fragment-v1:";
inline constexpr std::string_view reread_prefix = "ocr-reread-v1:";
}  // namespace flag

[[nodiscard]] bool has_flag(const Line& line, std::string_view name);
void add_flag(Line& line, std::string_view name);  // once
void remove_flag(Line& line, std::string_view name);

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

// In the order of the flags; malformed records are skipped.
[[nodiscard]] std::vector<WordSpan> collect_word_spans(std::span<const std::string> flags);
[[nodiscard]] std::vector<WordConfidenceSample> collect_word_scores(std::span<const std::string> flags);

// The smallest finite value within 0 to 1; infinity when there is none.
[[nodiscard]] float min_valid_confidence(std::span<const float> values);

// Whether a person should look at the line.
[[nodiscard]] bool line_needs_review(const Line& line, float threshold);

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
