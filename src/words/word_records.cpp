#include "words/word_records.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "store/json.h"
#include "store/word_flags.h"

namespace lumora {
namespace {

float with_decimals(float value, double scale) {
    return std::isfinite(value) ? static_cast<float>(std::nearbyint(value * scale) / scale) : 0.0f;
}

float unit(float value) {
    return std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : 0.0f;
}

constexpr std::string_view source_names[] = {"engine", "digit-letter-mix"};

std::string_view source_name(WordScoreSource source) {
    return source_names[static_cast<int>(source)];
}

WordScoreSource parse_source(std::string_view name) {
    return name == source_names[1] ? WordScoreSource::DigitLetterMix : WordScoreSource::Engine;
}

Json write_read(const OcrReadEvidence& read) {
    Json words = Json::array();
    for (const auto& word : read.words)
        words.push_back({{"word_idx", word.word_idx},
                         {"raw_score", json_float(word.raw_score)},
                         {"adjusted_score", json_float(word.adjusted_score)},
                         {"source", source_name(word.source)}});
    return {{"text", read.text}, {"score", json_float(read.score)}, {"words", std::move(words)}};
}

OcrReadEvidence parse_read(const Json& json) {
    OcrReadEvidence read{json.at("text").get<std::string>(), json.at("score").get<float>(), {}};
    for (const auto& word : json.at("words"))
        read.words.push_back({word.at("word_idx").get<std::uint64_t>(), word.at("raw_score").get<float>(),
                              word.at("adjusted_score").get<float>(),
                              parse_source(word.at("source").get<std::string>())});
    return read;
}

}  // namespace

std::vector<WordSpan> collect_word_spans(const Line& line) {
    std::vector<WordSpan> spans;
    for (const WordRecord& word : line.words)
        if (word.span) spans.push_back(*word.span);
    return spans;
}

std::optional<float> find_letter_width(std::span<const Line> lines) {
    constexpr std::size_t fewest_words = 20, fewest_letters = 3;
    constexpr float alike = 0.08f;
    std::vector<float> widths;  // from the start of a word to that of the next, for each letter
    for (const Line& line : lines) {
        const std::vector<WordSpan> words = collect_word_spans(line);
        for (std::size_t i = 1; i < words.size(); ++i)
            if (const auto letters = count_characters(words[i - 1].text); letters >= fewest_letters)
                widths.push_back((words[i].x0 - words[i - 1].x0) / static_cast<float>(letters + 1));
    }
    const float usual = percentile(widths, 0.5);
    const auto even =
        std::ranges::count_if(widths, [&](float width) { return std::fabs(width - usual) < alike * usual; });
    if (widths.size() < fewest_words || 5 * even <= 4 * std::ssize(widths)) return std::nullopt;
    return usual;
}

std::vector<WordConfidenceSample> collect_word_scores(const Line& line) {
    std::vector<WordConfidenceSample> scores;
    for (const WordRecord& word : line.words)
        if (word.score) scores.push_back(*word.score);
    return scores;
}

void map_line(Line& line, const std::function<Point(Point)>& map) {
    const auto map_box = [&](const Box& box) {
        const Point first = map({box.x0, box.y0}), last = map({box.x1, box.y1});
        return Box{first.x, first.y, last.x, last.y};
    };
    for (Point& point : line.polygon) point = map(point);
    std::vector<WordRecord> words = take_word_records(line);
    for (WordRecord& word : words) {
        if (!word.span) continue;
        const Box box = map_box(word.span->box());
        word.span->x0 = box.x0, word.span->y0 = box.y0, word.span->x1 = box.x1, word.span->y1 = box.y1;
    }
    put_word_records(line, std::move(words));
    if (line.rule_below) line.rule_below = map_box(*line.rule_below);
}

void map_table(Table& table, const std::function<Point(Point)>& map) {
    std::ranges::transform(table.polygon, table.polygon.begin(), map);
    for (TableCell& cell : table.cells) std::ranges::transform(cell.polygon, cell.polygon.begin(), map);
}

std::vector<WordRecord> take_word_records(Line& line) {
    return std::exchange(line.words, {});
}

void put_word_records(Line& line, std::vector<WordRecord> records) {
    for (std::uint64_t i = 0; i < records.size(); ++i) {
        auto& [span, score, bold, italic] = records[i];
        if (span) {
            span->word_idx = i;
            span->confidence = std::round(unit(span->confidence) * 10000.0f) / 10000.0f;
            for (float* coordinate : {&span->x0, &span->y0, &span->x1, &span->y1})
                *coordinate = with_decimals(*coordinate, 10);
            std::ranges::replace_if(
                span->text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
        }
        if (score) {
            score->word_idx = i;
            score->raw_score = with_decimals(score->raw_score, 1e7);
            score->adjusted_score = with_decimals(score->adjusted_score, 1e7);
        }
    }
    line.words = std::move(records);
}

float min_valid_confidence(std::span<const float> values) {
    float lowest = std::numeric_limits<float>::infinity();
    for (const float value : values)
        if (value >= 0 && value <= 1) lowest = std::min(lowest, value);
    return lowest;
}

std::vector<WordSpan> list_low_confidence_words(const Line& line, float threshold) {
    if (line.status == TextStatus::Edited || has_flag(line, flag::word_spans_stale)) return {};
    auto spans = collect_word_spans(line);
    std::erase_if(spans, [&](const WordSpan& span) { return span.confidence >= threshold; });
    std::ranges::stable_sort(spans, {}, &WordSpan::word_idx);
    return spans;
}

std::optional<WordSpanSummary> summarize_word_spans(const Line& line, float threshold) {
    for (const auto name : {flag::word_spans_stale, flag::confidence_partial, flag::confidence_unavailable})
        if (has_flag(line, name)) return std::nullopt;
    const auto spans = collect_word_spans(line);
    if (spans.empty()) return std::nullopt;
    WordSpanSummary summary;
    summary.word_count = spans.size();
    summary.lowest = std::numeric_limits<float>::infinity();
    float sum = 0;
    for (const auto& span : spans) {
        sum += span.confidence;
        summary.low_count += span.confidence < threshold;
        if (span.confidence >= summary.lowest) continue;
        summary.lowest = span.confidence;
        summary.weakest_word = span.text;
    }
    summary.mean = sum / static_cast<float>(spans.size());
    return summary;
}

std::string format_reread_flag(const OcrRereadEvidence& evidence) {
    const Json json = {{"rejected", write_read(evidence.rejected)}, {"reason", evidence.reason}};
    return std::string(flag::reread_prefix) + dump_json(json);
}

std::optional<OcrRereadEvidence> parse_reread_evidence_flag(const Line& line) {
    const auto parse = [](const Json& json) {
        return OcrRereadEvidence{parse_read(json.at("rejected")), json.at("reason").get<std::string>()};
    };
    for (std::string_view flag : line.flags) {
        if (!take_prefix(flag, flag::reread_prefix)) continue;
        if (auto evidence = read_json(flag, parse)) return std::move(*evidence);
    }
    return std::nullopt;
}

}  // namespace lumora
