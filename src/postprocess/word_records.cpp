#include "postprocess/word_records.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "postprocess/line_cues.h"
#include "store/json.h"

namespace lumora {
namespace {

// Cuts the part before the next `separator` off `rest`.
std::optional<std::string_view> take_until(std::string_view& rest, char separator) {
    const std::size_t end = rest.find(separator);
    if (end == std::string_view::npos) return std::nullopt;
    const std::string_view part = rest.substr(0, end);
    rest.remove_prefix(end + 1);
    return part;
}

template <typename Number>
bool parse_number(std::optional<std::string_view> text, Number& value) {
    if (!text) return false;
    const char* end = text->data() + text->size();
    const auto result = std::from_chars(text->data(), end, value);
    if (result.ec != std::errc() || result.ptr != end) return false;
    if constexpr (std::is_floating_point_v<Number>) return std::isfinite(value);
    return true;
}

bool take_prefix(std::string_view& text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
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

std::optional<WordConfidenceSample> parse_word_score_flag(std::string_view flag) {
    if (!take_prefix(flag, flag::word_score_prefix)) return std::nullopt;
    WordConfidenceSample sample;
    if (!parse_number(take_until(flag, ':'), sample.word_idx) ||
        !parse_number(take_until(flag, ':'), sample.raw_score) ||
        !parse_number(take_until(flag, ':'), sample.adjusted_score))
        return std::nullopt;
    if (flag != source_names[0] && flag != source_names[1]) return std::nullopt;
    sample.source = parse_source(flag);
    return sample;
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

template <typename Parse>
auto first_that_parses(const Line& line, std::string_view prefix, Parse parse)
    -> std::optional<decltype(parse(std::declval<const Json&>()))> {
    for (std::string_view flag : line.flags) {
        if (!take_prefix(flag, prefix)) continue;
        if (auto value = read_json(flag, parse)) return std::move(*value);
    }
    return std::nullopt;
}

}  // namespace

std::optional<WordSpan> parse_word_span_flag(std::string_view flag) {
    if (!take_prefix(flag, flag::word_span_prefix)) return std::nullopt;
    WordSpan span;
    std::uint64_t confidence = 0;
    if (!parse_number(take_until(flag, ':'), span.word_idx) ||
        !parse_number(take_until(flag, ':'), confidence) || !parse_number(take_until(flag, ','), span.x0) ||
        !parse_number(take_until(flag, ','), span.y0) || !parse_number(take_until(flag, ','), span.x1) ||
        !parse_number(take_until(flag, ':'), span.y1))
        return std::nullopt;
    span.confidence = std::min(static_cast<float>(confidence) / 10000.0f, 1.0f);
    span.text = flag;
    return span;
}

std::string format_word_span_flag(const WordSpan& span) {
    const auto coordinate = [](float value) { return std::isfinite(value) ? value : 0.0f; };
    std::string flag =
        fmt::format("{}{}:{}:{:.1f},{:.1f},{:.1f},{:.1f}:", flag::word_span_prefix, span.word_idx,
                    std::lround(unit(span.confidence) * 10000.0f), coordinate(span.x0), coordinate(span.y0),
                    coordinate(span.x1), coordinate(span.y1));
    for (const char c : span.text) flag += c == '\r' || c == '\n' ? ' ' : c;
    return flag;
}

std::string format_rule_below_flag(const Box& rule) {
    return fmt::format("{}{:.1f},{:.1f},{:.1f},{:.1f}", flag::rule_below_prefix, rule.x0, rule.y0, rule.x1,
                       rule.y1);
}

std::optional<Box> parse_rule_below_flag(const Line& line) {
    for (std::string_view flag : line.flags) {
        Box rule;
        if (take_prefix(flag, flag::rule_below_prefix) && parse_number(take_until(flag, ','), rule.x0) &&
            parse_number(take_until(flag, ','), rule.y0) && parse_number(take_until(flag, ','), rule.x1) &&
            parse_number(flag, rule.y1))
            return rule;
    }
    return std::nullopt;
}

std::string format_word_score_flag(const WordConfidenceSample& sample) {
    return fmt::format("{}{}:{:.7f}:{:.7f}:{}", flag::word_score_prefix, sample.word_idx,
                       json_float(sample.raw_score), json_float(sample.adjusted_score),
                       source_name(sample.source));
}

std::vector<WordSpan> collect_word_spans(std::span<const std::string> flags) {
    std::vector<WordSpan> spans;
    for (const auto& flag : flags)
        if (auto span = parse_word_span_flag(flag)) spans.push_back(std::move(*span));
    return spans;
}

std::vector<WordConfidenceSample> collect_word_scores(std::span<const std::string> flags) {
    std::vector<WordConfidenceSample> scores;
    for (const auto& flag : flags)
        if (const auto sample = parse_word_score_flag(flag)) scores.push_back(*sample);
    return scores;
}

void map_line(Line& line, const std::function<Point(Point)>& map) {
    const auto map_box = [&](const Box& box) {
        const Point first = map({box.x0, box.y0}), last = map({box.x1, box.y1});
        return Box{first.x, first.y, last.x, last.y};
    };
    for (Point& point : line.polygon) point = map(point);
    for (std::string& flag : line.flags) {
        auto span = parse_word_span_flag(flag);
        if (!span) continue;
        const Box box = map_box(span->box());
        span->x0 = box.x0, span->y0 = box.y0, span->x1 = box.x1, span->y1 = box.y1;
        flag = format_word_span_flag(*span);
    }
    if (const auto rule = parse_rule_below_flag(line))
        *std::ranges::find_if(line.flags, [](const std::string& flag) {
            return flag.starts_with(flag::rule_below_prefix);
        }) = format_rule_below_flag(map_box(*rule));
}

std::vector<WordRecord> take_word_records(Line& line) {
    // An index beyond what a line can hold comes from a damaged file.
    constexpr std::uint64_t max_words = 10'000;
    std::vector<WordRecord> records;
    const auto record_at = [&](std::uint64_t index) -> WordRecord& {
        if (index >= records.size()) records.resize(index + 1);
        return records[index];
    };
    std::erase_if(line.flags, [&](const std::string& flag) {
        if (auto span = parse_word_span_flag(flag)) {
            if (span->word_idx < max_words) record_at(span->word_idx).span = std::move(*span);
        } else if (const auto score = parse_word_score_flag(flag)) {
            if (score->word_idx < max_words) record_at(score->word_idx).score = *score;
        } else if (const auto style = parse_word_style_flag(flag)) {
            if (style->word_idx >= max_words) return true;
            auto& record = record_at(style->word_idx);
            (style->style == "word-bold" ? record.bold : record.italic) = std::string(style->text);
        } else {
            return false;
        }
        return true;
    });
    return records;
}

void put_word_records(Line& line, std::span<const WordRecord> records) {
    for (std::uint64_t i = 0; i < records.size(); ++i) {
        auto [span, score, bold, italic] = records[i];
        if (span) {
            span->word_idx = i;
            line.flags.push_back(format_word_span_flag(*span));
        }
        if (score) {
            score->word_idx = i;
            line.flags.push_back(format_word_score_flag(*score));
        }
        if (bold) line.flags.push_back(fmt::format("{}{}:{}", flag::word_bold_prefix, i, *bold));
        if (italic) line.flags.push_back(fmt::format("{}{}:{}", flag::word_italic_prefix, i, *italic));
    }
}

std::optional<std::uint64_t> take_word_count(Line& line) {
    std::optional<std::uint64_t> count;
    std::erase_if(line.flags, [&](std::string_view flag) {
        if (!take_prefix(flag, flag::word_count_prefix)) return false;
        if (std::uint64_t value = 0; !count && parse_number(std::optional(flag), value)) count = value;
        return true;
    });
    return count;
}

void put_word_count(Line& line, std::uint64_t count) {
    line.flags.push_back(fmt::format("{}{}", flag::word_count_prefix, count));
}

float min_valid_confidence(std::span<const float> values) {
    float lowest = std::numeric_limits<float>::infinity();
    for (const float value : values)
        if (value >= 0 && value <= 1) lowest = std::min(lowest, value);
    return lowest;
}

std::vector<WordSpan> list_low_confidence_words(const Line& line, float threshold) {
    if (line.status == "edited" || has_flag(line, flag::word_spans_stale)) return {};
    auto spans = collect_word_spans(line.flags);
    std::erase_if(spans, [&](const WordSpan& span) { return span.confidence >= threshold; });
    std::ranges::stable_sort(spans, {}, &WordSpan::word_idx);
    return spans;
}

std::optional<WordSpanSummary> summarize_word_spans(const Line& line, float threshold) {
    for (const auto name : {flag::word_spans_stale, flag::confidence_partial, flag::confidence_unavailable})
        if (has_flag(line, name)) return std::nullopt;
    const auto spans = collect_word_spans(line.flags);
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

std::string format_retry_flag(std::string_view prefix, const OcrRetryEvidence& evidence) {
    Json retries = Json::array();
    for (const auto& retry : evidence.retries) retries.push_back(write_read(retry));
    const Json selected = evidence.selected_retry ? Json(*evidence.selected_retry) : Json(nullptr);
    const Json json = {
        {"first", write_read(evidence.first)}, {"retries", std::move(retries)}, {"selected_retry", selected}};
    return std::string(prefix) + dump_json(json);
}

std::string format_reread_flag(const OcrRereadEvidence& evidence) {
    const Json json = {{"rejected", write_read(evidence.rejected)}, {"reason", evidence.reason}};
    return std::string(flag::reread_prefix) + dump_json(json);
}

std::optional<OcrRereadEvidence> parse_reread_evidence_flag(const Line& line) {
    return first_that_parses(line, flag::reread_prefix, [](const Json& json) {
        return OcrRereadEvidence{parse_read(json.at("rejected")), json.at("reason").get<std::string>()};
    });
}

std::optional<OcrRetryEvidence> parse_retry_evidence_flag(const Line& line) {
    return first_that_parses(line, flag::retry_prefix, [](const Json& json) {
        OcrRetryEvidence evidence{parse_read(json.at("first")), {}, std::nullopt};
        for (const auto& retry : json.at("retries")) evidence.retries.push_back(parse_read(retry));
        if (const auto& selected = json.at("selected_retry"); !selected.is_null())
            evidence.selected_retry = selected.get<std::uint64_t>();
        return evidence;
    });
}

}  // namespace lumora
