#include "store/word_flags.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "store/json.h"
#include "store/line_flags.h"

namespace lumora {
namespace {

constexpr std::string_view span_prefix = "word-span:", score_prefix = "word-score-v1:",
                           count_prefix = "word-count:", rule_prefix = "rule-below:",
                           source_names[] = {"engine", "digit-letter-mix"};

// Only older pages have these. Where two readings differed the line still needs a look.
constexpr std::string_view second_reading_prefix = "ocr-retry-", readings_differ = "ocr_retry_disagreement";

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

float unit(float value) {
    return std::isfinite(value) ? std::clamp(value, 0.0f, 1.0f) : 0.0f;
}

std::optional<WordConfidenceSample> parse_word_score_flag(std::string_view flag) {
    if (!take_prefix(flag, score_prefix)) return std::nullopt;
    WordConfidenceSample sample;
    if (!parse_number(take_until(flag, ':'), sample.word_idx) ||
        !parse_number(take_until(flag, ':'), sample.raw_score) ||
        !parse_number(take_until(flag, ':'), sample.adjusted_score))
        return std::nullopt;
    if (flag != source_names[0] && flag != source_names[1]) return std::nullopt;
    sample.source = flag == source_names[1] ? WordScoreSource::DigitLetterMix : WordScoreSource::Engine;
    return sample;
}

std::optional<Box> parse_rule_below_flag(std::string_view flag) {
    Box rule;
    const bool complete = take_prefix(flag, rule_prefix) && parse_number(take_until(flag, ','), rule.x0) &&
                          parse_number(take_until(flag, ','), rule.y0) &&
                          parse_number(take_until(flag, ','), rule.x1) &&
                          parse_number(std::optional(flag), rule.y1);
    return complete ? std::optional(rule) : std::nullopt;
}

std::optional<std::uint64_t> parse_word_count_flag(std::string_view flag) {
    std::uint64_t count = 0;
    const bool complete = take_prefix(flag, count_prefix) && parse_number(std::optional(flag), count);
    return complete ? std::optional(count) : std::nullopt;
}

}  // namespace

bool take_prefix(std::string_view& text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

std::optional<WordStyle> parse_word_style_flag(std::string_view flag) {
    const std::size_t first = flag.find(':');
    if (first == std::string_view::npos) return std::nullopt;
    const std::size_t second = flag.find(':', first + 1);
    if (second == std::string_view::npos) return std::nullopt;

    WordStyle word{flag.substr(second + 1), 0, flag.substr(0, first)};
    if (word.style != "word-bold" && word.style != "word-italic") return std::nullopt;
    std::string_view index = flag.substr(first + 1, second - first - 1);
    if (index.starts_with('+')) index.remove_prefix(1);
    const char* end = index.data() + index.size();
    const auto [stop, error] = std::from_chars(index.data(), end, word.word_idx);
    if (error != std::errc() || stop != end) return std::nullopt;
    return word;
}

std::optional<WordSpan> parse_word_span_flag(std::string_view flag) {
    if (!take_prefix(flag, span_prefix)) return std::nullopt;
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
    std::string flag = fmt::format("{}{}:{}:{:.1f},{:.1f},{:.1f},{:.1f}:", span_prefix, span.word_idx,
                                   std::lround(unit(span.confidence) * 10000.0f), coordinate(span.x0),
                                   coordinate(span.y0), coordinate(span.x1), coordinate(span.y1));
    for (const char c : span.text) flag += c == '\r' || c == '\n' ? ' ' : c;
    return flag;
}

std::string format_word_score_flag(const WordConfidenceSample& sample) {
    return fmt::format("{}{}:{:.7f}:{:.7f}:{}", score_prefix, sample.word_idx, json_float(sample.raw_score),
                       json_float(sample.adjusted_score), source_names[static_cast<int>(sample.source)]);
}

void read_word_flags(Line& line) {
    // An index beyond what a line can hold comes from a damaged file.
    constexpr std::uint64_t max_words = 10'000;
    const auto record_at = [&](std::uint64_t index) -> WordRecord& {
        if (index >= line.words.size()) line.words.resize(index + 1);
        return line.words[index];
    };
    std::erase_if(line.flags, [&](const std::string& flag) {
        if (auto span = parse_word_span_flag(flag)) {
            if (span->word_idx < max_words) record_at(span->word_idx).span = std::move(*span);
        } else if (const auto score = parse_word_score_flag(flag)) {
            if (score->word_idx < max_words) record_at(score->word_idx).score = *score;
        } else if (const auto style = parse_word_style_flag(flag)) {
            if (style->word_idx >= max_words) return true;
            WordRecord& record = record_at(style->word_idx);
            (style->style == "word-bold" ? record.bold : record.italic) = std::string(style->text);
        } else if (const auto count = parse_word_count_flag(flag)) {
            if (!line.word_count) line.word_count = count;
        } else if (const auto rule = parse_rule_below_flag(flag)) {
            if (!line.rule_below) line.rule_below = rule;
        } else {
            return flag.starts_with(second_reading_prefix);
        }
        return true;
    });
    std::ranges::replace(line.flags, readings_differ, flag::low_confidence);
}

std::vector<std::string> stored_flags(const Line& line) {
    std::vector<std::string> flags;
    const auto numbered = [&](auto add) {
        for (std::uint64_t i = 0; i < line.words.size(); ++i) add(i, line.words[i]);
    };
    numbered([&](std::uint64_t i, WordRecord word) {
        if (word.span) word.span->word_idx = i;
        if (word.span) flags.push_back(format_word_span_flag(*word.span));
        if (word.score) word.score->word_idx = i;
        if (word.score) flags.push_back(format_word_score_flag(*word.score));
    });
    if (line.word_count) flags.push_back(fmt::format("{}{}", count_prefix, *line.word_count));
    if (const auto& rule = line.rule_below)
        flags.push_back(fmt::format("{}{:.1f},{:.1f},{:.1f},{:.1f}", rule_prefix, rule->x0, rule->y0,
                                    rule->x1, rule->y1));
    numbered([&](std::uint64_t i, const WordRecord& word) {
        if (word.bold) flags.push_back(fmt::format("word-bold:{}:{}", i, *word.bold));
        if (word.italic) flags.push_back(fmt::format("word-italic:{}:{}", i, *word.italic));
    });
    flags.insert(flags.end(), line.flags.begin(), line.flags.end());
    return flags;
}

}  // namespace lumora
