#include "pdf_ops/redaction/searched_page.h"

#include <algorithm>
#include <cmath>
#include <compare>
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

bool is_ordinary_sentence(std::string_view text) {
    return patterns().sentence.matches(text) && !patterns().place.matches(text);
}

SearchedPage::SearchedPage(std::uint64_t page, std::vector<DetectionItem> items) : number(page) {
    std::ranges::stable_sort(items, [](const DetectionItem& a, const DetectionItem& b) {
        const auto by_row = std::strong_order(a.bounds.center().y, b.bounds.center().y);
        return by_row != 0 ? by_row < 0 : std::strong_order(a.bounds.x0, b.bounds.x0) < 0;
    });
    for (DetectionItem& item : items) lines.push_back({std::move(item), {}, false});
}

void SearchedPage::take(SearchedLine& unit, SensitiveCategory category, TextRange range) {
    if (std::ranges::any_of(unit.taken,
                            [&](TextRange t) { return range.start < t.end && t.start < range.end; }))
        return;
    unit.taken.push_back(range);
    add(unit, category, range, map_range_to_rect(unit.item, range.start, range.end));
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
        if (open.start < open.end &&
            count_letters_and_digits(
                std::string_view(unit.item.text).substr(open.start, open.end - open.start)) >= 2)
            take(unit, category, open);
        value.start = std::max(value.start, covered.end);
    }
}

}  // namespace lumora::pdf_ops
