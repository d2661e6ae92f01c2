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

namespace lumora {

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

// The boxes of the words and how sure they are, in the order of the words.
[[nodiscard]] std::vector<WordSpan> collect_word_spans(const Line& line);

// How far letters stand from each other where all are of one width: program code, the print of a typewriter.
[[nodiscard]] std::optional<float> find_letter_width(std::span<const Line> lines);

[[nodiscard]] std::vector<WordConfidenceSample> collect_word_scores(const Line& line);

// Brings a line with all its boxes to other coordinates, as from a part of a page to the page.
void map_line(Line& line, const std::function<Point(Point)>& map);
void map_table(Table& table, const std::function<Point(Point)>& map);

// Takes the words out of a line and back, for changes that join, split or shift words.
// put_word_records numbers them by their place and keeps their numbers as exactly as they are stored.
[[nodiscard]] std::vector<WordRecord> take_word_records(Line& line);
void put_word_records(Line& line, std::vector<WordRecord> records);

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

[[nodiscard]] std::string format_reread_flag(const OcrRereadEvidence& evidence);
// From the first flag that parses.
[[nodiscard]] std::optional<OcrRereadEvidence> parse_reread_evidence_flag(const Line& line);

}  // namespace lumora
