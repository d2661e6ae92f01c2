#include "table/unruled/numbered_rows.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "base/text.h"

namespace lumora::table {
namespace {

constexpr std::size_t fewest_rows = 3;

std::optional<int> row_number(std::string_view text) {
    // Scraps of a rule may have been read before it.
    const std::size_t start = text.find_first_of("0123456789");
    if (start > 0 && start != text.npos && text[start - 1] == ' ' &&
        count_letters_and_digits(text.substr(0, start)) == 0)
        text.remove_prefix(start);
    if (text.ends_with('.')) text.remove_suffix(1);
    if (text.empty() || text.size() > 3 || text.find_first_not_of("0123456789") != text.npos)
        return std::nullopt;
    int number = 0;
    for (const char digit : text) number = 10 * number + digit - '0';
    return number;
}

// "16/01/2021"
bool is_date(std::string_view text) {
    return text.size() >= 8 && text.size() <= 10 && std::ranges::count(text, '/') == 2 &&
           text.find_first_not_of("0123456789/") == text.npos;
}

// The rows that begin with a number, each one more than the one before, or with a date.
std::vector<std::size_t> find_keys(std::span<const TokenRow> rows, std::size_t first, std::size_t end) {
    float left = std::numeric_limits<float>::max();
    for (std::size_t r = first; r < end; ++r) left = std::min(left, rows[r].front().box.x0);
    std::vector<std::size_t> numbers, dates;
    int last = 0;
    for (std::size_t r = first; r < end; ++r) {
        const Token& token = rows[r].front();
        if (token.box.x0 > left + 4 * token.box.height()) continue;
        if (is_date(token.text)) dates.push_back(r);
        const auto number = row_number(token.text);
        if (!number || (!numbers.empty() && *number != last + 1)) continue;
        numbers.push_back(r);
        last = *number;
    }
    if (numbers.size() >= fewest_rows) return numbers;
    return dates.size() >= fewest_rows ? dates : std::vector<std::size_t>{};
}

class RowCutter {
  public:
    RowCutter(std::span<const TokenRow> rows, std::vector<float> rules)
        : rows_(rows), rules_(std::move(rules)) {}

    // Where the row of the table ends that begins at `from`, when the next one has its number in `to`:
    // at a rule, else at the widest gap, the last of several.
    [[nodiscard]] std::size_t cut(std::size_t from, std::size_t to) const {
        std::size_t best = to;
        float widest = std::numeric_limits<float>::lowest();
        for (std::size_t r = from + 1; r <= to; ++r) {
            if (has_rule(r)) return r;
            const float gap = gap_above(r);
            if (gap < widest - 3) continue;
            widest = std::max(widest, gap);
            best = r;
        }
        return best;
    }

    [[nodiscard]] float gap_above(std::size_t r) const {
        return row_box(rows_[r]).y0 - row_box(rows_[r - 1]).y1;
    }

    [[nodiscard]] bool has_rule(std::size_t r) const {
        const float above = row_box(rows_[r - 1]).center().y, below = row_box(rows_[r]).center().y;
        return std::ranges::any_of(rules_, [&](float y) { return y > above && y < below; });
    }

  private:
    std::span<const TokenRow> rows_;
    std::vector<float> rules_;
};

// The heights of the rules that run along the whole table.
std::vector<float> rules_along(const Box& table, std::span<const HorizontalRuleSpan> rules) {
    std::vector<float> found;
    for (const HorizontalRuleSpan& rule : rules)
        if (shared_length(rule.x0, rule.x1, table.x0, table.x1) >= 0.8f * table.width() &&
            rule.x1 - rule.x0 < 1.3f * table.width())
            found.push_back(rule.y);
    std::ranges::sort(found);
    return found;
}

TokenRow joined(std::span<const TokenRow> rows) {
    TokenRow all;
    for (const TokenRow& row : rows) std::ranges::copy(row, std::back_inserter(all));
    std::ranges::stable_sort(all, {}, [](const Token& token) { return token.box.x0; });
    return all;
}

// The rows below the last text that have rules but nothing written in them.
void add_empty_rows(std::vector<TokenRow>& rows, const std::vector<float>& rules) {
    const Box last = row_box(rows.back());
    const float height = rows.back().front().box.height();
    auto rule = std::ranges::lower_bound(rules, last.center().y);
    if (rule == rules.end()) return;
    for (auto next = rule + 1; next != rules.end() && *next - *rule < 4 * height; rule = next++) {
        if (*next - *rule < 0.6f * height) continue;  // a double rule
        const float middle = (*rule + *next) / 2;
        const Box box{last.x0, middle - 4, last.x0 + 8, middle + 4};
        rows.push_back({Token{.text = "", .score = 0.95f, .box = box, .center_y = middle}});
    }
}

}  // namespace

std::optional<NumberedRows> join_numbered_rows(std::span<const TokenRow> page_rows, std::size_t first,
                                               std::size_t end, std::span<const HorizontalRuleSpan> rules) {
    const std::vector<std::size_t> keys = find_keys(page_rows, first, end);
    if (keys.empty()) return std::nullopt;
    Box table = row_box(page_rows[first]);
    for (std::size_t r = first; r < end; ++r) table = united(table, row_box(page_rows[r]));
    const std::vector<float> along = rules_along(table, rules);
    const RowCutter cutter(page_rows, along);

    std::vector<std::size_t> starts = {keys.front()};
    // A number in the middle of its row has text above it too: up to the rule below the head, if there is
    // one.
    std::size_t below_head = starts.front();
    while (below_head > first && !cutter.has_rule(below_head)) --below_head;
    if (below_head > first) starts.front() = below_head;
    while (starts.front() > first && !cutter.has_rule(starts.front()) && cutter.gap_above(starts.front()) < 0)
        --starts.front();
    float line_gap = std::numeric_limits<float>::lowest(), row_gap = std::numeric_limits<float>::max();
    for (std::size_t k = 1; k < keys.size(); ++k) {
        starts.push_back(cutter.cut(keys[k - 1], keys[k]));
        row_gap = std::min(row_gap, cutter.gap_above(starts.back()));
        for (std::size_t r = starts[k - 1] + 1; r < starts[k]; ++r)
            line_gap = std::max(line_gap, cutter.gap_above(r));
    }
    // The last row ends where the lines stand farther apart.
    const float widest =
        line_gap > std::numeric_limits<float>::lowest() ? (line_gap + row_gap) / 2 : row_gap - 4;
    std::size_t last = keys.back() + 1;
    while (last < page_rows.size() && !cutter.has_rule(last) && cutter.gap_above(last) < widest &&
           row_box(page_rows[last]).x0 > table.x0 + 4)
        ++last;
    NumberedRows result;
    if (starts.front() > first) {
        result.rows.push_back(joined(page_rows.subspan(first, starts.front() - first)));
        result.header_rows = 1;
    }
    for (std::size_t k = 0; k < starts.size(); ++k)
        result.rows.push_back(
            joined(page_rows.subspan(starts[k], (k + 1 < starts.size() ? starts[k + 1] : last) - starts[k])));
    // Sums and remarks stand below the numbered rows.
    for (std::size_t r = last; r < end; ++r) result.rows.push_back(page_rows[r]);
    if (last >= end) add_empty_rows(result.rows, along);
    return result;
}

}  // namespace lumora::table
