#include "table/text_rows/token_rows.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "base/rows.h"
#include "base/text.h"
#include "wording/number_text.h"
#include "wording/statement_text.h"
#include "words/word_records.h"

namespace lumora::table {
namespace {

constexpr std::size_t min_tokens = 6;
constexpr std::size_t min_rows = 3;

bool starts_with_capital(std::string_view text) {
    std::size_t position = 0;
    return !text.empty() && is_uppercase(next_character(text, position));
}

std::string text_before(std::span<const WordSpan> words, std::size_t end) {
    std::string text;
    for (const WordSpan& word : words.first(end)) text += word.text + ' ';
    return text;
}

// The blank between two words, in heights of their line.
float find_usual_blank(std::span<const Line> lines) {
    std::vector<float> blanks = {0.3f};
    for (const Line& line : lines) {
        const std::vector<WordSpan> words = collect_word_spans(line);
        for (std::size_t w = 1; w < words.size(); ++w)
            blanks.push_back((words[w].x0 - words[w - 1].x1) / polygon_box(line.polygon).height());
    }
    return percentile(std::move(blanks), 0.5);
}

// The lines whose text may run on from one column into the next, cut where it does: at a blank wider than
// those between words, or behind a whole entry, where several lines above or below begin too.
std::vector<Line> split_at_columns(std::span<const Line> lines) {
    constexpr int fewest_starts = 2;
    constexpr float narrow_blank = 0.2f;  // of a line's height
    constexpr float widest_blank = 0.4f;
    constexpr float wider = 1.3f;  // than the blanks between words
    constexpr float far = 2.2f;    // so many of these part texts wherever others begin
    struct Start {
        float x, y;
        std::string before;    // the text on its left, when it is in the middle of a line
        bool capital = false;  // it begins a line with one
    };
    std::vector<Box> boxes;
    std::vector<std::vector<WordSpan>> spans;
    std::vector<Start> starts;  // of lines, and of words behind a wider blank
    const float usual_blank = find_usual_blank(lines);
    const std::optional<float> letter = find_letter_width(lines);
    // Letters of one width leave wide blanks behind their commas, and often below each other.
    const auto is_one_blank = [&](const WordSpan& word, const WordSpan& next) {
        return letter &&
               next.x0 - word.x0 < (static_cast<float>(count_characters(word.text)) + 1.5f) * *letter;
    };
    for (const Line& line : lines) {
        const Box box = boxes.emplace_back(polygon_box(line.polygon));
        const auto& words = spans.emplace_back(collect_word_spans(line));
        starts.push_back({box.x0, box.center().y, "", starts_with_capital(trim(line.text))});
        for (std::size_t w = 1; w < words.size() && words.size() < 8; ++w)
            if (words[w].x0 - words[w - 1].x1 >= narrow_blank * box.height())
                starts.push_back({words[w].x0, box.center().y, text_before(words, w)});
    }
    // Behind the same words every line goes on at the same place.
    const auto count_starts = [&](float x, const Box& own, const std::string& before, bool of_lines) {
        const float height = own.height(), reach = (of_lines ? 0.15f : 0.25f) * height;
        return std::ranges::count_if(starts, [&](const Start& other) {
            const float away = std::abs(other.y - own.center().y);
            return std::abs(other.x - x) < reach && away > 0.6f * height && away < 15 * height &&
                   (of_lines ? other.capital : other.before.empty() || other.before != before);
        });
    };
    std::vector<Line> result;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Line& line = lines[i];
        const std::vector<WordSpan>& words = spans[i];
        std::vector<float> gaps;
        for (std::size_t w = 1; w < words.size(); ++w) gaps.push_back(words[w].x0 - words[w - 1].x1);
        std::vector<float> sorted = gaps;
        std::ranges::sort(sorted);
        const float height = boxes[i].height();
        // Words of a line that fills its column stand farther apart, but hardly so far as headings do.
        const float own_blank = std::max(
            usual_blank * height,
            sorted.size() < 2 ? 0 : std::min(sorted[(sorted.size() - 1) / 3], widest_blank * height));
        const auto is_far = [&](std::size_t w) { return gaps[w - 1] > far * own_blank; };
        const auto may_part = [&](std::size_t w) {
            const float blank = gaps[w - 1];
            return blank > wider * own_blank && !is_one_blank(words[w - 1], words[w]);
        };
        const auto add = [&](std::size_t from, std::size_t to) {
            Line part = line;
            part.text.clear();
            for (std::size_t w = from; w < to; ++w) part.text += (w > from ? " " : "") + words[w].text;
            part.polygon = box_polygon({words[from].x0, boxes[i].y0, words[to - 1].x1, boxes[i].y1});
            part.words.clear();
            for (std::size_t w = from; w < to; ++w) part.words.push_back({.span = words[w]});
            result.push_back(std::move(part));
        };
        const auto is_column_start = [&](std::size_t w) {
            const std::string before = text_before(words, w);
            if (may_part(w) && count_starts(words[w].x0, boxes[i], before, false) >= fewest_starts)
                return true;
            // A text that fills its column leaves hardly a blank before the next one.
            return gaps[w - 1] > narrow_blank * height && starts_with_capital(words[w].text) &&
                   count_starts(words[w].x0, boxes[i], before, true) > fewest_starts;
        };
        std::size_t start = 0;
        for (std::size_t w = 1; w < words.size(); ++w)
            if (is_far(w) || is_column_start(w)) {
                add(start, w);
                start = w;
            }
        if (start == 0)
            result.push_back(line);
        else
            add(start, words.size());
    }
    return result;
}

// Spots, and what is left of rules: "....", "|", "..... -".
bool is_dirt(std::string_view text) {
    const std::u32string characters = to_utf32(text);
    return characters.find_first_not_of(U"._|,:;'` ▪■-–") == characters.npos && !wording::is_dash(trim(text));
}

void add_tokens(const Line& line, float page_height, std::vector<Token>& tokens) {
    const std::string_view text = trim(line.text);
    const Box box = polygon_box(line.polygon);
    const bool usable =
        !is_dirt(text) && box.width() >= 2 && box.height() >= 6 && box.height() <= 0.15f * page_height;
    if (!usable) return;
    const auto add = [&](std::string_view part, float x0, float x1) {
        tokens.push_back({std::string(part),
                          line.score,
                          {x0, box.y0, x1, box.y1},
                          box.center().y,
                          part == text ? collect_word_spans(line) : std::vector<WordSpan>{}});
    };
    const auto words = place_words(text, box.x0, box.x1);
    if (words.size() >= 2 && std::ranges::all_of(words, [](const PlacedWord& word) {
            return wording::is_grouped_number(word.text);
        }))
        for (const auto& word : words) add(word.text, word.x0, word.x1);
    else
        add(text, box.x0, box.x1);
}

std::vector<TokenRow> cut_into_rows(std::vector<Token> tokens) {
    const auto joins = [](const TokenRow& row, const Token& token) {
        const Token& first = row.front();
        return token.center_y - first.center_y < 0.65f * std::max(first.box.height(), token.box.height());
    };
    return group_into_rows(
        std::move(tokens), &Token::center_y, [](const Token& token) { return token.box.x0; }, joins);
}

}  // namespace

std::vector<PlacedWord> place_words(std::string_view text, float x0, float x1) {
    const auto characters = static_cast<float>(std::max<std::size_t>(count_characters(text), 1));
    const auto place = [&](const char* at) {
        const auto before = static_cast<float>(count_characters({text.data(), at}));
        return x0 + (x1 - x0) * before / characters;
    };
    std::vector<PlacedWord> words;
    for (const std::string_view word : split_words(text))
        words.push_back({word, place(word.data()), place(word.data() + word.size())});
    return words;
}

std::vector<PlacedWord> place_words(const Token& token) {
    std::vector<PlacedWord> words = place_words(token.text, token.box.x0, token.box.x1);
    if (words.size() != token.words.size()) return words;
    for (std::size_t w = 0; w < words.size(); ++w)
        words[w].x0 = token.words[w].x0, words[w].x1 = token.words[w].x1;
    return words;
}

bool is_figure(std::string_view text) {
    text = trim(text);
    if (wording::is_dash(text)) return true;
    const auto digits = std::ranges::count_if(text, is_ascii_digit);
    if (digits == 0) return false;
    const bool code = !text.contains(' ') && (is_ascii_digit(text.front()) || 2 * digits >= std::ssize(text));
    return code || text.find_first_not_of("0123456789.,-/:%() ") == text.npos;
}

Box row_box(const TokenRow& row) {
    Box box = row.front().box;
    for (const Token& token : row) box = united(box, token.box);
    return box;
}

std::string row_text(const TokenRow& row) {
    std::vector<std::string_view> texts;
    for (const Token& token : row) texts.push_back(token.text);
    return join(texts, " ");
}

std::vector<TokenRow> collect_token_rows(std::span<const Line> lines, const Box& area) {
    std::vector<Token> tokens;
    for (const Line& line : lines) {
        const Box box = polygon_box(line.polygon);
        const std::string_view text = trim(line.text);
        if (!is_dirt(text) && area.contains(box.center()))
            tokens.push_back({std::string(text), line.score, box, box.center().y});
    }
    return cut_into_rows(std::move(tokens));
}

TokenRows build_token_rows(std::span<const Line> lines, float page_height) {
    std::vector<Token> tokens;
    for (const Line& line : split_at_columns(lines)) add_tokens(line, page_height, tokens);
    if (tokens.size() < min_tokens) return {};

    const float height = percentile_of(tokens, 0.5, [](const Token& token) { return token.box.height(); });
    TokenRows result{cut_into_rows(std::move(tokens)), std::max(height, 16.0f)};
    if (result.rows.size() < min_rows) return {};
    return result;
}

}  // namespace lumora::table
