#include "pdf_ops/redaction/searched_page.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"
#include "pdf_ops/redaction/searched_lines.h"
#include "wording/family_names.h"

namespace lumora::pdf_ops {

float line_height(const Box& line) {
    return std::max(line.height(), 0.01f);
}

float line_height(const SearchedLine& line) {
    return line_height(line.parts.empty() ? line.item.bounds : line.parts.front().line.bounds);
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
    if (year.contains('/')) return year.substr(2) > "35";  // "27/08/82"
    return count_digits(year) == 4 && year > "1925" && year <= latest_year;
}

bool is_year_of_birth(std::string_view text, std::string_view latest_year) {
    return text.size() == 4 && count_digits(text) == 4 && text > "1925" && text < latest_year;
}

bool begins_with_label(const DetectionItem& line) {
    const PersonalPatterns& all = patterns();
    const Pattern* const labels[] = {&all.full_name, &all.birth_date,  &all.address,      &all.id_label,
                                     &all.tax_label, &all.phone_label, &all.account_label};
    return std::ranges::any_of(labels, [&](const Pattern* label) {
        const auto found = label->find(line.folded);
        return found && found->front().data() == line.folded.data();
    });
}

bool begins_other_field(const DetectionItem& line) {
    return begins_with_label(line) || patterns().stop.matches(line.folded) ||
           patterns().numbered.matches(line.folded) || patterns().other_label.matches(line.text);
}

SearchedPage::SearchedPage(std::uint64_t page, const DetectionText& text)
    : number(page), lines(read_searched_lines(text)) {}

namespace {

// A cell's first or last letter may not have been read: "ao Bá Chiến".
Box reaching_for_lost_letters(Box rect, const Box& cell) {
    const float letter = line_height(rect);
    rect.x0 = std::min(rect.x0, std::max(rect.x0 - letter, cell.x0));
    rect.x1 = std::max(rect.x1, std::min(rect.x1 + letter, cell.x1));
    return rect;
}

// "Chuyển mục đích sang đất ở hộ bà La Xuân Luân", not "Nước mắm Ông Tư"
bool is_surely_named(const SearchedLine& line, TextRange name) {
    const std::string_view text = line.item.text, own = text.substr(name.start, name.end - name.start);
    return patterns().monk.matches(own) || (is_addressed(text, name) && count_words(own) > 1 &&
                                            wording::is_family_name(own.substr(0, own.find(' '))));
}

}  // namespace

bool SearchedPage::take(SearchedLine& unit, SensitiveCategory category, TextRange range) {
    if (unit.is_of_others && (category == SensitiveCategory::Address ||
                              (category == SensitiveCategory::FullName && !is_surely_named(unit, range))))
        return false;
    if (std::ranges::any_of(unit.taken,
                            [&](TextRange t) { return range.start < t.end && t.start < range.end; }))
        return false;
    unit.taken.push_back(range);
    const std::size_t known = found.size();
    if (unit.parts.empty()) add(unit.item, category, range);
    for (const auto& [line, start] : unit.parts)
        if (range.start < start + line.text.size() && start < range.end)
            add(line, category,
                {std::max(range.start, start) - start, std::min(range.end - start, line.text.size())});
    const bool is_whole_cell = unit.cell && range.start == 0 && range.end == unit.item.text.size();
    for (std::size_t i = known; is_whole_cell && i < found.size(); ++i)
        found[i].rect = reaching_for_lost_letters(found[i].rect, unit.cell->bounds);
    return true;
}

// Without the lines right above and below; dirt beside it is none.
Box SearchedPage::without_neighbors(const Box& own, Box rect) const {
    const auto leave_out = [&](const Box& box) {
        if (shared_length(box.x0, box.x1, rect.x0, rect.x1) <= 0) return;
        if (box.y1 < own.center().y) rect.y0 = std::max(rect.y0, (box.y1 + own.y0) / 2);
        if (box.y0 > own.center().y) rect.y1 = std::min(rect.y1, (box.y0 + own.y1) / 2);
    };
    for (const SearchedLine& other : lines) {
        if (other.parts.empty()) leave_out(other.item.bounds);
        for (const SearchedLine::Part& part : other.parts) leave_out(part.line.bounds);
    }
    return rect;
}

void SearchedPage::add(const DetectionItem& line, SensitiveCategory category, TextRange range) {
    const auto text = std::string_view(line.text).substr(range.start, range.end - range.start);
    found.push_back({std::string(trim(text)), number,
                     without_neighbors(line.bounds, map_range_to_rect(line, range.start, range.end)), true,
                     category});
}

namespace {

// "My" in "My nhà ông" before "An"; one small letter may be misread: "Nguyễn văn"
TextRange without_small_words(std::string_view text, TextRange range) {
    const auto words = split_words(text.substr(range.start, range.end - range.start));
    std::size_t count = words.size();
    while (count > 0 && to_lower(words[count - 1]) == words[count - 1]) --count;
    if (count + 1 < words.size())
        range.end =
            count == 0 ? range.start : static_cast<std::size_t>(words[count - 1].end() - text.begin());
    return range;
}

}  // namespace

bool SearchedPage::names_person_beside(const SearchedLine& cell) const {
    constexpr double maybe = 0.02;
    return std::ranges::any_of(lines, [&](const SearchedLine& other) {
        return &other != &cell && other.shares_row(cell) &&
               std::ranges::any_of(other.words, [&](const JudgedWord& word) {
                   return word.category == SensitiveCategory::FullName && word.personal >= maybe &&
                          std::ranges::any_of(other.taken, [&](TextRange taken) {
                              return taken.start <= word.place.start && word.place.start < taken.end;
                          });
               });
    });
}

void SearchedPage::take_open_parts(SearchedLine& unit, SensitiveCategory category, TextRange value) {
    auto taken = unit.taken;
    std::ranges::sort(taken, {}, &TextRange::start);
    taken.push_back({value.end, value.end});
    const TextRange all = value;
    for (const TextRange covered : taken) {
        TextRange open{value.start, std::min(covered.start, value.end)};
        if (category == SensitiveCategory::FullName && open.start < open.end &&
            open.end < all.end)  // "nhà ông" of "Bà My nhà ông An"
            open = without_small_words(unit.item.text, open);
        if (open.start < open.end) {
            const auto text = std::string_view(unit.item.text).substr(open.start, open.end - open.start);
            const bool is_whole = (open.start == 0 && open.end == unit.item.text.size()) ||
                                  (open.start == all.start && open.end == all.end && text == "Ý") ||
                                  (category == SensitiveCategory::FullName && (text == "Y" || text == "A"));
            if (count_letters_and_digits(text) >= (is_whole ? 1 : 2) || count_digits(text) > 0)
                take(unit, category, open);
        }
        value.start = std::max(value.start, covered.end);
    }
}

}  // namespace lumora::pdf_ops
