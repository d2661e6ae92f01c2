#include "pdf_ops/redaction/searched_page.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <span>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

float line_height(const Box& line) {
    return std::max(line.height(), 0.01f);
}

bool on_one_row(const Box& a, const Box& b) {
    const float shared = shared_length(a.y0, a.y1, b.y0, b.y1);
    return shared >= 0.35f * std::min(line_height(a), line_height(b)) ||
           std::abs(a.center().y - b.center().y) <= 0.65f * std::max(line_height(a), line_height(b));
}

bool is_date_of_birth(std::string_view text, std::string_view latest_year) {
    constexpr std::size_t fewest_digits = 6;
    const auto date = patterns().date.find(text);
    if (!date || date->front().size() != text.size() || count_digits(text) < fewest_digits) return false;
    const std::string_view year = text.substr(text.size() - 4);
    return count_digits(year) == 4 && year > "1925" && year <= latest_year;
}

bool begins_other_field(const DetectionItem& line) {
    return patterns().stop.matches(line.folded) || patterns().numbered.matches(line.folded) ||
           patterns().other_label.matches(line.text);
}

namespace {

DetectionItem part_of(const DetectionItem& line, std::span<const DetectionPart> words) {
    const std::size_t start = words.front().start, end = words.back().end;
    DetectionItem cell = build_detection_item(std::string_view(line.text).substr(start, end - start), {});
    cell.bounds = words.front().bounds;
    for (DetectionPart word : words) {
        cell.bounds = united(cell.bounds, word.bounds);
        word.start -= start;
        word.end -= start;
        cell.parts.push_back(word);
    }
    return cell;
}

std::string_view text_of(const DetectionItem& line, const DetectionPart& word) {
    return std::string_view(line.text).substr(word.start, word.end - word.start);
}

// What stands side by side with room for a column between it.
std::vector<DetectionItem> split_into_cells(std::vector<DetectionItem> lines) {
    std::vector<DetectionItem> cells;
    for (DetectionItem& line : lines) {
        const std::span<const DetectionPart> words = line.parts;
        const auto gap = [&](std::size_t i) { return words[i].bounds.x0 - words[i - 1].bounds.x1; };
        float least = 0.95f * line_height(line.bounds);
        if (words.size() > 3) {  // spread over the width of a column, all gaps are wide
            float narrowest = 1;
            for (std::size_t i = 1; i < words.size(); ++i) narrowest = std::min(narrowest, gap(i));
            least = std::max(least, 1.5f * narrowest);
        }
        // A rule between two cells is read as "____", like room for a value.
        const auto is_rule = [&](std::size_t i) {
            const std::string_view word = text_of(line, words[i]);
            return word.find_first_not_of('_') == std::string_view::npos && words[i].bounds.width() > least &&
                   i > 0 && !text_of(line, words[i - 1]).ends_with(':');
        };
        const auto is_value = [&](std::size_t i) {
            constexpr std::size_t least_digits = 8;
            const std::string_view word = text_of(line, words[i]);
            return count_digits(word) >= least_digits &&
                   (count_digits(word) == word.size() || patterns().date.matches(word));
        };
        std::size_t begin = 0;
        for (std::size_t i = 1; i < words.size() && !line.has_lost_words; ++i)
            if (gap(i) > least || (is_value(i - 1) && is_value(i)) || is_rule(i - 1) || is_rule(i)) {
                if (!is_rule(begin)) cells.push_back(part_of(line, words.subspan(begin, i - begin)));
                begin = i;
            }
        if (begin == 0)
            cells.push_back(std::move(line));
        else if (!is_rule(begin))
            cells.push_back(part_of(line, words.subspan(begin)));
    }
    return cells;
}

}  // namespace

SearchedPage::SearchedPage(std::uint64_t page, std::vector<DetectionItem> items) : number(page) {
    items = split_into_cells(std::move(items));
    std::ranges::stable_sort(items, [](const DetectionItem& a, const DetectionItem& b) {
        const auto by_row = std::strong_order(a.bounds.center().y, b.bounds.center().y);
        return by_row != 0 ? by_row < 0 : std::strong_order(a.bounds.x0, b.bounds.x0) < 0;
    });
    for (DetectionItem& item : items) lines.push_back({std::move(item), {}, false});
}

bool SearchedPage::take(SearchedLine& unit, SensitiveCategory category, TextRange range) {
    if (std::ranges::any_of(unit.taken,
                            [&](TextRange t) { return range.start < t.end && t.start < range.end; }))
        return false;
    unit.taken.push_back(range);
    add(unit, category, range, without_neighbors(unit, map_range_to_rect(unit.item, range.start, range.end)));
    return true;
}

// Without the lines right above and below.
Box SearchedPage::without_neighbors(const SearchedLine& unit, Box rect) const {
    const Box& own = unit.item.bounds;
    for (const SearchedLine& other : lines) {
        const Box& box = other.item.bounds;
        if (shared_length(box.x0, box.x1, rect.x0, rect.x1) <= 0) continue;
        if (box.center().y < own.y0) rect.y0 = std::max(rect.y0, (box.y1 + own.y0) / 2);
        if (box.center().y > own.y1) rect.y1 = std::min(rect.y1, (box.y0 + own.y1) / 2);
    }
    return rect;
}

void SearchedPage::add(const SearchedLine& unit, SensitiveCategory category, TextRange range,
                       const Box& rect) {
    const auto text = std::string_view(unit.item.text).substr(range.start, range.end - range.start);
    found.push_back({std::string(trim(text)), number, rect, true, category});
}

void SearchedPage::take_open_parts(SearchedLine& unit, SensitiveCategory category, TextRange value) {
    auto taken = unit.taken;
    std::ranges::sort(taken, {}, &TextRange::start);
    taken.push_back({value.end, value.end});
    for (const TextRange covered : taken) {
        const TextRange open{value.start, std::min(covered.start, value.end)};
        if (open.start < open.end) {
            const auto text = std::string_view(unit.item.text).substr(open.start, open.end - open.start);
            const bool is_whole = open.start == 0 && open.end == unit.item.text.size();  // "Ý" below "Lê Như"
            if (count_letters_and_digits(text) >= (is_whole ? 1 : 2) || count_digits(text) > 0)
                take(unit, category, open);
        }
        value.start = std::max(value.start, covered.end);
    }
}

}  // namespace lumora::pdf_ops
