#include "pdf_ops/redaction/labelled_data.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

#include "base/text.h"
#include "pdf_ops/redaction/addresses.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {
namespace {

using Category = SensitiveCategory;

// Offsets are those of the text, not of the folded one.
struct Label {
    TextRange words;
    std::size_t value = 0;  // where its value begins
    bool has_colon = false;
};

std::string_view part(std::string_view text, TextRange range) {
    return text.substr(range.start, range.end - range.start);
}

// A value without the signs around it; empty when nothing is left that says something.
TextRange trimmed(std::string_view text, TextRange range) {
    const auto is_sign = [](char32_t c, std::string_view signs) {
        return is_white_space(c) || (c < 128 && signs.contains(static_cast<char>(c)));
    };
    for (std::size_t at = range.start; at < range.end && is_sign(next_character(text, at), "-./:;_,");
         range.start = at) {
    }
    std::size_t last = range.start;
    for (std::size_t at = range.start; at < range.end;)
        if (!is_sign(next_character(text, at), ":;_,([")) last = at;
    range.end = last;
    return count_letters_and_digits(part(text, range)) < 2 ? TextRange{range.start, range.start} : range;
}

std::optional<Label> find_label(const DetectionItem& item, const Pattern& words, std::size_t start) {
    const auto match = words.find(item.folded, start);
    if (!match) return {};
    const auto at = static_cast<std::size_t>(match->front().data() - item.folded.data());
    Label label{.words = {item.offset_map[at], item.offset_map[at + match->front().size()]}};
    const std::string_view text = item.text, rest = text.substr(label.words.end);
    const bool in_capitals = to_upper(part(text, label.words)) == part(text, label.words);
    auto tail = patterns().rest_of_label.find(rest);
    if (!tail && in_capitals) tail = patterns().rest_in_capitals.find(rest);
    label.has_colon = tail && tail->front().ends_with(':');
    label.value = label.words.end + (tail ? tail->front().size() : 0);
    while (label.value < text.size() && std::string_view(" .-").contains(text[label.value])) ++label.value;
    return label;
}

class LabelSearch {
  public:
    LabelSearch(SearchedPage& page, std::span<const Passage> passages, const Passage& passage)
        : page_(page), passages_(passages), passage_(passage) {}

    void find_all() {
        if (passage_.lines.front().line->is_head) return;
        each(patterns().full_name, [&](const Label& label) { find_value(label, Category::FullName); });
        each(patterns().birth_date, [&](const Label& label) { find_birth_date(label); });
        each(patterns().address, [&](const Label& label) { find_value(label, Category::Address); });
        for (std::size_t at = 0; const auto town = patterns().home_town.find(text(), at);) {
            TextRange place = find_part(town->back());
            place.end = std::max(
                place.end, find_address_end(text(), {place.start, find_field_end(passage_, place.start)}));
            take(Category::Address, trimmed(text(), place));
            at = place.end;
        }
        if (const auto words = patterns().date_in_words.find(text())) {
            take(Category::BirthDate, trimmed(text(), {find_part(words->front()).end, text().size()}));
        }
    }

  private:
    [[nodiscard]] const std::string& text() const { return passage_.item.text; }

    void each(const Pattern& words, const auto& use) const {
        const DetectionItem& item = passage_.item;
        for (std::size_t at = 0; const auto label = find_label(item, words, at);) {
            use(*label);
            at = static_cast<std::size_t>(
                std::ranges::lower_bound(item.offset_map, std::max(label->words.end, label->value)) -
                item.offset_map.begin());
        }
    }

    [[nodiscard]] TextRange find_part(std::string_view part) const {
        const auto start = static_cast<std::size_t>(part.data() - text().data());
        return {start, start + part.size()};
    }

    void take(Category category, TextRange range) const {
        if (range.start >= range.end) return;
        passage_.take(page_, category, range);
        page_.remember(category, text(), range);
        // The line below may belong to another cell.
        for (const auto& [line, start] : passage_.lines)
            if (range.start < start && start < range.end)
                return page_.remember(category, text(), {range.start, start});
    }

    // What stands behind the colon, whatever it looks like: it may be misread.
    [[nodiscard]] TextRange field_of(const Label& label) const {
        return trimmed(text(), {label.value, find_field_end(passage_, label.value)});
    }

    [[nodiscard]] TextRange read_value(const Label& label, Category category) const {
        TextRange value{label.value, label.value};
        if (category == Category::FullName)
            value = read_persons_name(text(), label.value, find_field_end(passage_, label.value));
        else if (category == Category::BirthDate)
            if (const auto date = patterns().date.find(std::string_view(text()).substr(label.value)))
                value.end += date->front().size();
        if (value.start < value.end || (category != Category::Address && !label.has_colon)) return value;
        value = field_of(label);
        if (category == Category::FullName)
            value.end = std::min(value.end, text().find('(', value.start));
        else if (category == Category::Address) {
            value.end = find_end_at_province(passage_, value);
            value.end =
                label.has_colon ? find_field_address_end(text(), value) : find_address_end(text(), value);
        }
        return trimmed(text(), value);
    }

    // "Đăng ký thường trú: ......", whatever the next line says.
    [[nodiscard]] bool is_left_empty(const Label& label) const {
        const auto next =
            std::ranges::upper_bound(passage_.lines, label.words.end, {}, &Passage::Part::start);
        const std::size_t end = next == passage_.lines.end() ? text().size() : next->start;
        const std::string_view rest = part(text(), {std::min(label.words.end, end), end});
        return (rest.contains("..") || rest.contains("…")) &&
               count_letters_and_digits(part(text(), {std::min(label.value, end), end})) == 0;
    }

    void find_value(const Label& label, Category category) const {
        if (is_left_empty(label)) return;
        const TextRange value = read_value(label, category);
        if (value.start == value.end) return find_value_around(label, category);
        if (category == Category::Address && !names_something(part(text(), value))) return;  // "như trên"
        if (category == Category::FullName && count_words(part(text(), value)) == 1 &&
            !names_something(part(text(), value)))
            return;  // "Tên gọi khác: không"
        take(category, value);
        if (category == Category::BirthDate) find_place_of_birth(value.end);
        const bool ends_passage = trim(std::string_view(text()).substr(value.end)).size() < 2 &&
                                  !ends_in_province(part(text(), value));
        if (category == Category::Address && ends_passage) take_lines_below(*passage_.lines.back().line);
    }

    void find_birth_date(const Label& label) const {
        const std::string_view before = std::string_view(text()).substr(0, label.words.end);
        if (!patterns().other_birth.matches(without_marks(before))) find_value(label, Category::BirthDate);
    }

    void find_place_of_birth(std::size_t from) const {
        const auto at = patterns().place_of_birth.find(std::string_view(text()).substr(from));
        if (!at) return;
        const std::size_t start = from + at->front().size();
        const TextRange field{start, find_field_end(passage_, start)};
        take(Category::Address, trimmed(text(), {start, find_address_end(text(), field)}));
    }

    // A label in its own cell or line begins with a capital, a line of a sentence need not.
    [[nodiscard]] bool stands_alone(const Label& label) const {
        const std::string_view before = std::string_view(text()).substr(0, label.words.start);
        std::size_t at = std::min(text().find_first_not_of("0123456789.)- "), label.words.start);
        return is_uppercase(next_character(text(), at)) && count_words(before) <= 2 &&
               count_letters_and_digits(std::string_view(text()).substr(label.value)) < 2;
    }

    // "Địa chỉ" with "trực tuyến" apart in text that is set wide, or on the next line: no label of a home.
    [[nodiscard]] bool goes_on_otherwise() const {
        const Box& own = passage_.lines.back().line->item.bounds;
        const float line = line_height(own);
        return std::ranges::any_of(page_.lines, [&](SearchedLine& next) {
            const Box& box = next.item.bounds;
            const bool is_behind =
                on_one_row(box, own) && box.x0 > own.center().x && box.x0 - own.x1 < 3 * line;
            const bool is_below = box.y0 > own.center().y && box.y0 - own.y1 < line &&
                                  shared_length(own.x0, own.x1, box.x0, box.x1) > 0;
            std::size_t at = 0;
            return (is_behind || is_below) && is_lowercase(next_character(next.item.text, at)) &&
                   !patterns().address.matches(joined(passage_, Passage::of(next)).item.folded);
        });
    }

    // In the next cell, as if it stood behind the label.
    void find_value_around(const Label& label, Category category) const {
        const std::string_view rest = std::string_view(text()).substr(label.words.end);
        const bool is_left_empty = rest.contains("..") || rest.contains("…");
        if (!stands_alone(label) || is_left_empty) return;
        if (category == Category::Address && goes_on_otherwise()) return;
        SearchedLine* found = nullptr;
        for (const Passage::Part& part : passage_.lines)
            if (!found) found = find_cell_around(*part.line, category);
        // "Địa chỉ trực" may be the beginning of anything.
        const bool is_longer = count_letters(part(text(), {label.words.end, label.value})) > 0;
        if (!found || (is_longer && !label.has_colon && !looks_right(*found, category))) return;
        found->is_value = true;
        // Only addresses surely go on below: "Lê An" above "Huế" are two cells.
        const auto cell = std::ranges::find_if(passages_, [&](const Passage& passage) {
            return category == Category::Address && passage.lines.front().line == found;
        });
        const Passage both = joined(passage_, cell == passages_.end() ? Passage::of(*found) : *cell);
        const std::size_t start = both.lines[passage_.lines.size()].start;
        LabelSearch(page_, passages_, both).find_value({label.words, start, true}, category);
    }

    static bool can_be_value(const SearchedLine& line, Category category) {
        const std::string_view text = line.item.text;
        if (line.is_value || line.is_head || count_letters_and_digits(text) < 2 ||
            begins_other_field(line.item))
            return false;
        if (category == Category::BirthDate) return count_digits(text) >= 2;
        if (category == Category::FullName) return count_digits(text) == 0 && count_words(text) <= 7;
        return names_something(text) && !patterns().amount.matches(text.substr(0, text.find(' ')));
    }

    static bool looks_right(const SearchedLine& line, Category category) {
        const std::string_view text = line.item.text;
        if (category == Category::BirthDate) return patterns().date.matches(text);
        if (category == Category::FullName) return is_persons_name(text);
        return is_province(text) || looks_like_address(text);
    }

    // Beside the label or below it, whichever looks more like a value.
    [[nodiscard]] SearchedLine* find_cell_around(const SearchedLine& label, Category category) const {
        SearchedLine* beside = nullptr;
        SearchedLine* below = nullptr;
        const Box& own = label.item.bounds;
        const float line = line_height(own);
        for (SearchedLine& other : page_.lines) {
            const Box& box = other.item.bounds;
            if (&other == &label || !can_be_value(other, category)) continue;
            if (on_one_row(box, own)) {
                if (box.x0 >= own.x1 - 0.03f && (!beside || box.x0 < beside->item.bounds.x0)) beside = &other;
            } else if (!below && box.y0 > own.center().y && box.y0 - own.y1 < 1.65f * line &&
                       box.x1 > own.x0 + 0.03f && box.x0 > own.x0 - 0.08f && box.x0 < own.x1 + 0.1f) {
                below = &other;
            }
        }
        if (!beside || !below) return beside ? beside : below;
        return looks_right(*beside, category) || !looks_right(*below, category) ? beside : below;
    }

    // An address may go on below although there was room left.
    void take_lines_below(const SearchedLine& last) const {
        constexpr int most_lines = 3;
        const SearchedLine* above = &last;
        for (int count = 0; count < most_lines; ++count) {
            const Box& own = above->item.bounds;
            const float line = line_height(own);
            const auto next = std::ranges::find_if(page_.lines, [&](const SearchedLine& other) {
                const Box& box = other.item.bounds;
                return box.y0 > own.center().y && box.y0 - own.y1 < 1.65f * line &&
                       shared_length(own.x0, own.x1, box.x0, box.x1) > 0 && box.x0 < own.x1;
            });
            if (next == page_.lines.end() || !can_be_value(*next, Category::Address)) return;
            const std::string& text = next->item.text;
            std::size_t at = 0;
            const bool is_rest = is_lowercase(next_character(text, at)) || is_made_of_names(text);
            if (ends_in_province(above->item.text)) return;
            const bool is_open = trim(above->item.text).ends_with(',');
            if (!is_open && !(is_rest && looks_like_address(text))) return;
            next->is_value = true;
            page_.take_open_parts(*next, Category::Address, {0, text.size()});
            page_.remember(Category::Address, text, {0, text.size()});
            above = &*next;
        }
    }

    SearchedPage& page_;
    std::span<const Passage> passages_;
    const Passage& passage_;
};

}  // namespace

void find_labelled_data(SearchedPage& page, std::span<const Passage> passages) {
    for (const Passage& passage : passages) LabelSearch(page, passages, passage).find_all();
}

}  // namespace lumora::pdf_ops
