#include "pdf_ops/redaction/labelled_data.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"
#include "pdf_ops/redaction/boxed_digits.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"
#include "pdf_ops/redaction/things.h"
#include "wording/family_names.h"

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

// Between a label and its value: "Điện thoại: … 0912 345 678"
bool is_leader(char32_t c) {
    return is_white_space(c) || c == U'.' || c == U'-' || c == U'_' || c == U'…';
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
    const std::size_t begin = label.value;
    for (std::size_t at = begin; at < text.size() && is_leader(next_character(text, at));) label.value = at;
    // "Ngày sinh; 1/2/1990", "your date of birth, 1 May 1990"
    const std::size_t digit = text.find_first_not_of(";, ", label.value);
    if (digit < text.size() && is_ascii_digit(static_cast<unsigned char>(text[digit]))) label.value = digit;
    const std::string_view leader = part(text, {begin, label.value});
    if (leader.contains("..") || leader.contains("…")) label.has_colon = true;
    return label;
}

const NumberRule* rule_of(Category category) {
    const auto rule = std::ranges::find(patterns().with_label, category, &NumberRule::category);
    return rule == std::end(patterns().with_label) ? nullptr : *rule;
}

// Not "Gender" beside "Full name", nor "NGƯỜI NHẬN" below it.
bool can_be_name(std::string_view text) {
    constexpr double surely_none = -8;
    constexpr std::size_t longest_part = 2;  // of a name
    const std::string_view last = text.substr(text.rfind(' ') + 1);
    const bool lacks_marks = without_marks(text) == to_lower(text);
    if (count_words(text) <= longest_part &&
        (wording::is_given_name(last, lacks_marks) || wording::is_family_name(text, lacks_marks)))
        return true;
    if (count_words(text) > longest_part && is_full_name(text)) return true;  // "PHẠM CÔNG NHÂN"
    const auto name = weigh_name(text);
    return name && name->points > surely_none && (name->points > 0 || !is_label_of_person(text));
}

// Also one with misread digits: "011l–30–1O2".
bool may_be_number(std::string_view text) {
    constexpr std::size_t fewest_digits = 6;
    const auto words = split_words(text);
    const auto date = patterns().date.find(text);  // "1967 5253 0586" is none
    return count_digits(text) >= fewest_digits && !(date && date->front().size() == text.size()) &&
           2 * count_digits(text) > count_letters_and_digits(text) &&
           !patterns().amount.matches(words.front().substr(0, words.front().find(','))) &&
           std::ranges::none_of(words, [](std::string_view word) {
               return count_letters(word) > 1 && count_digits(word) == 0;
           });
}

bool is_passport(std::string_view word) {
    return patterns().passport.matches(word);
}

class LabelSearch {
  public:
    LabelSearch(SearchedPage& page, std::span<const Passage> passages, const Passage& passage)
        : page_(page), passages_(passages), passage_(passage) {}

    void find_all() {
        const bool is_head = passage_.lines.front().line->is_head;
        const std::pair<Category, const Pattern&> labels[] = {
            {Category::FullName, patterns().full_name},        {Category::BirthDate, patterns().birth_date},
            {Category::Address, patterns().address},           {Category::IdNumber, patterns().id_label},
            {Category::TaxCode, patterns().tax_label},         {Category::Phone, patterns().phone_label},
            {Category::BankAccount, patterns().account_label}, {Category::Email, patterns().email_label}};
        for (const auto& [category, words] : labels) {
            if (is_head && !rule_of(category)) continue;
            each(words, [&](const Label& label) {
                if (category != Category::BirthDate || !announces_other_birth(label))
                    find_value(label, category);
            });
        }
        if (is_head) return;
        each(patterns().part_of_address, [&](const Label& label) {
            std::size_t at = label.words.start;  // not "Giới tính", "Huyết áp"
            if (is_uppercase(next_character(text(), at)) && follows_address_label())
                find_value(label, Category::Address);
        });
        for (std::size_t at = 0; const auto town = patterns().home_town.find(text(), at);) {
            TextRange place = find_part(town->back());
            const std::size_t end = find_field_end(passage_, place.start);
            place.end = std::min(end, std::max(place.end, find_address_end(text(), {place.start, end})));
            take(Category::Address, trimmed(text(), place));
            at = place.end;
        }
        if (const auto date = patterns().date_in_words.find(text()))
            take(Category::BirthDate, trimmed(text(), find_part(date->front())));
    }

  private:
    [[nodiscard]] const std::string& text() const { return passage_.item.text; }

    void each(const Pattern& words, const auto& use) const {
        const DetectionItem& item = passage_.item;
        for (std::size_t at = 0; const auto label = find_label(item, words, at);) {
            use(*label);
            at = item.find_folded(std::max(label->words.end, label->value));
        }
    }

    [[nodiscard]] TextRange find_part(std::string_view part) const {
        const auto start = static_cast<std::size_t>(part.data() - text().data());
        return {start, start + part.size()};
    }

    void take(Category category, TextRange range) const {
        if (range.start >= range.end) return;
        passage_.take(page_, category, range);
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
        if (category == Category::Email && !patterns().misread_email.matches(part(text(), value)))
            return {label.value, label.value};
        if (category == Category::FullName)
            value.end = std::min(value.end, text().find('(', value.start));
        else if (category == Category::Address) {
            value.end = find_end_at_province(passage_, value);
            value.end =
                label.has_colon ? find_field_address_end(text(), value) : find_address_end(text(), value);
        }
        return trimmed(text(), value);
    }

    // "Đăng ký thường trú: ......", whatever the next line says, "Nhà riêng ......; Di động".
    [[nodiscard]] bool is_left_empty(const Label& label) const {
        const auto next =
            std::ranges::upper_bound(passage_.lines, label.words.end, {}, &Passage::Part::start);
        const std::size_t end = std::min(next == passage_.lines.end() ? text().size() : next->start,
                                         text().find(';', label.value));
        const std::string_view rest = part(text(), {std::min(label.words.end, end), end});
        return (rest.contains("..") || rest.contains("…")) &&
               count_letters_and_digits(part(text(), {std::min(label.value, end), end})) == 0;
    }

    void find_value(const Label& label, Category category) const {
        const std::string_view rest = std::string_view(text()).substr(label.words.end);
        // "có chỗ ở. Liên lạc", "Trả Tại Địa Chỉ, Báo Phát"
        const bool is_dated = category == Category::BirthDate && label.value > label.words.end;
        const bool ends_sentence = !is_dated && (rest.starts_with(". ") || rest.starts_with(", "));
        if (is_left_empty(label) || (ends_sentence && !stands_alone(label)) ||
            (category == Category::Address && is_of_public_desk(label)))
            return;
        if (const NumberRule* rule = rule_of(category)) return find_number(label, *rule);
        const TextRange value = read_value(label, category);
        if (value.start == value.end) return find_value_around(label, category);
        if (patterns().no_value.matches(part(text(), value))) return;
        if (category == Category::Address &&
            (!names_something(part(text(), value)) || patterns().authority.matches(part(text(), value)) ||
             patterns().building.matches(part(text(), value))))
            return;
        if (category == Category::FullName && count_words(part(text(), value)) == 1 &&
            !names_something(part(text(), value)))
            return;  // "Tên gọi khác: không"
        take(category, value);
        if (category == Category::BirthDate) find_place_of_birth(value.end);
        // "..., TP. Email:" above "Hồ Chí Minh": the next column's label
        const std::string_view behind = trim(std::string_view(text()).substr(value.end));
        const bool ends_line = behind.size() < 2 || (behind.ends_with(':') && count_words(behind) < 3);
        if (category == Category::Address && ends_line && !ends_in_province(part(text(), value)))
            take_lines_below(*passage_.lines.back().line, part(text(), value));
    }

    // Those that can be read are found without this, but for those behind dots and in other cells.
    void find_number(const Label& label, const NumberRule& rule) const {
        TextRange field = field_of(label);
        if (field.start == field.end) return find_value_around(label, rule.category);
        field.end = std::min({field.end, text().find("..", field.start), text().find("…", field.start)});
        const std::string_view value = part(text(), field);
        const std::string before = std::string(category_label(rule.category)) + ' ';
        const std::vector<TextRange> numbers = find_numbers(before + std::string(value), rule);
        for (const TextRange number : numbers)
            take(rule.category,
                 {field.start + number.start - before.size(), field.start + number.end - before.size()});
        if (!numbers.empty()) return;
        if (rule.category == Category::IdNumber)  // "Nationality / Passport: Japan / TR7406924"
            for (const std::string_view word : split_words(value))
                if (is_passport(word)) return take(rule.category, find_part(word));
        if (label.has_colon && may_be_number(value)) take(rule.category, field);
    }

    // On the same line or right above, but not of an office: "Kho bạc Nhà nước khu vực XVII  Tỉnh: Vĩnh Long"
    [[nodiscard]] bool follows_address_label() const {
        constexpr float most_lines = 8;
        const Box& own = passage_.lines.front().line->item.bounds;
        bool follows = false;
        for (const SearchedLine& other : page_.lines) {
            const Box& box = other.item.bounds;
            if (on_one_row(box, own) && box.x1 <= own.x0 &&
                is_address_of_thing(other.item.text, other.item.text.size()))
                return false;
            follows = follows || (box.y0 < own.y1 && own.y0 - box.y1 < most_lines * line_height(own) &&
                                  patterns().address.matches(other.item.folded));
        }
        return follows;
    }

    // "... tại Trung tâm Phục vụ hành chính công. Địa chỉ: Tầng 1, Tòa nhà số 2"
    [[nodiscard]] bool is_of_public_desk(const Label& label) const {
        std::string before(text(), 0, label.words.start);
        const Box& own = passage_.lines.front().line->item.bounds;
        const SearchedLine* above = nullptr;
        for (const SearchedLine& other : page_.lines) {
            const Box& box = other.item.bounds;
            if (box.y1 <= own.center().y && own.y0 - box.y1 < line_height(own) &&
                shared_length(own.x0, own.x1, box.x0, box.x1) > 0)
                above = &other;
        }
        if (above) before = above->item.text + ' ' + before;
        return patterns().public_desk.matches(without_marks(before));
    }

    [[nodiscard]] bool announces_other_birth(const Label& label) const {
        const std::string_view before = std::string_view(text()).substr(0, label.words.end);
        return patterns().other_birth.matches(without_marks(before));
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
        std::size_t at = std::min(text().find_first_not_of("0123456789.)[]- "), label.words.start);
        return is_uppercase(next_character(text(), at)) && count_words(before) <= 2;
    }

    // In the cells beside the label or below it, whichever look more like a value.
    void find_value_around(const Label& label, Category category) const {
        const std::string_view rest = std::string_view(text()).substr(label.words.end);
        const bool is_left_empty = rest.contains("..") || rest.contains("…");
        if (is_left_empty || count_letters_and_digits(std::string_view(text()).substr(label.value)) > 1)
            return;
        if (category != Category::FullName && category != Category::Address &&
            take_boxed_digits(page_, passage_.lines.back().line->item.bounds, category))
            return;
        if (passage_.lines.front().line->is_below_head || !stands_alone(label)) return;
        std::vector<SearchedLine*> cells;
        for (const auto& [line, start] : passage_.lines)  // from that of the label on
            if (cells.empty() && start + line->item.text.size() > label.words.start)
                cells = find_cells_around(*line, category);
        for (SearchedLine* cell : cells) {
            const bool may_be_misread = cell == cells.front() &&
                                        (category != Category::Address || count_digits(cell->item.text) == 0);
            if (!may_be_misread && !looks_right(*cell, category)) return;
            take_cell(*cell, category);
        }
    }

    // As if it stood behind the label.
    void take_cell(SearchedLine& cell, Category category) const {
        cell.is_value = true;
        // Only addresses surely go on below: "Lê An" above "Huế" are two cells.
        const auto whole = std::ranges::find_if(passages_, [&](const Passage& passage) {
            return category == Category::Address && passage.lines.front().line == &cell;
        });
        const Passage value = whole == passages_.end() ? Passage::of(cell) : *whole;
        LabelSearch(page_, passages_, value).find_value({.has_colon = true}, category);
    }

    static bool can_be_value(const SearchedLine& line, Category category) {
        const std::string_view text = line.item.text;
        if (line.is_value || line.is_head || count_letters_and_digits(text) < 2 ||
            begins_other_field(line.item) || patterns().signers_post.matches(line.item.folded))
            return false;
        if (category == Category::BirthDate) return count_digits(text) >= 2;
        if (category == Category::FullName) return can_be_name(text);
        if (category == Category::Email) return patterns().misread_email.matches(text);
        if (category == Category::IdNumber && std::ranges::any_of(split_words(text), is_passport))
            return true;
        if (category != Category::Address) return may_be_number(text);
        return names_something(text) && !patterns().amount.matches(text.substr(0, text.find(' ')));
    }

    static bool looks_right(const SearchedLine& line, Category category) {
        const std::string_view text = line.item.text;
        if (category == Category::BirthDate) return patterns().date.matches(text);
        if (category == Category::Email) return can_be_value(line, category);
        if (category == Category::FullName)
            return is_persons_name(text) || (count_words(text) > 2 && is_full_name(text));
        if (category != Category::Address) return may_be_number(text);
        return is_province(text) || looks_like_address(text) || !find_homes(text, {0, text.size()}).empty();
    }

    // In the same table; and another text in the cell of the label is below it.
    void find_neighbors(const SearchedLine& label, Category category, std::vector<SearchedLine*>& beside,
                        std::vector<SearchedLine*>& below) const {
        const CellPlace& own = *label.cell;
        bool is_open = true;
        for (SearchedLine& other : page_.lines) {
            if (&other == &label || !other.cell || other.cell->table != own.table ||
                count_letters_and_digits(other.item.text) < 2)
                continue;
            const CellPlace& cell = *other.cell;
            const bool is_within = cell.row == own.row && cell.column == own.column;
            if (cell.column >= own.column_end && cell.row < own.row_end && own.row < cell.row_end)
                beside.push_back(&other);
            else if ((cell.row >= own.row_end ||
                      (is_within && other.item.bounds.y0 > label.item.bounds.y0)) &&
                     cell.column < own.column_end && own.column < cell.column_end && is_open) {
                is_open = can_be_value(other, category);
                if (is_open) below.push_back(&other);
            }
        }
    }

    // Forms for two people have a column for each, and numbers may stand below each other.
    [[nodiscard]] std::vector<SearchedLine*> find_cells_around(const SearchedLine& label,
                                                               Category category) const {
        std::vector<SearchedLine*> beside, below;
        if (label.cell) find_neighbors(label, category, beside, below);
        const Box* last = &label.item.bounds;
        const Box& own = label.item.bounds;
        for (SearchedLine& other : page_.lines) {
            const Box& box = other.item.bounds;
            if (label.cell || &other == &label || count_letters_and_digits(other.item.text) < 2) continue;
            if (on_one_row(box, own) && box.x0 >= own.x1 - 0.03f) {
                beside.push_back(&other);
            } else if (can_be_value(other, category) && box.y0 > last->center().y &&
                       box.y0 - last->y1 < 1.65f * line_height(own) && box.x1 > own.x0 + 0.015f &&
                       box.x0 > own.x0 - 0.08f && box.x0 < own.x1 + 0.1f) {
                below.push_back(&other);
                last = &box;
            }
        }
        std::ranges::stable_sort(beside, TotalOrder{},
                                 [](const SearchedLine* cell) { return cell->item.bounds.x0; });
        const auto is_on_row = [&](const SearchedLine* cell) { return on_one_row(cell->item.bounds, own); };
        if (std::ranges::any_of(beside, is_on_row))  // rows may have been taken for one
            std::erase_if(beside, std::not_fn(is_on_row));
        const auto other_value = std::ranges::find_if(
            beside, [&](const SearchedLine* cell) { return !can_be_value(*cell, category); });
        beside.erase(other_value, beside.end());
        if (beside.empty() || below.empty()) return beside.empty() ? below : beside;
        return looks_right(*beside.front(), category) || !looks_right(*below.front(), category) ? beside
                                                                                                : below;
    }

    // An address may go on below although there was room left.
    void take_lines_below(const SearchedLine& last, std::string_view address) const {
        constexpr int most_lines = 3;
        const SearchedLine* above = &last;
        for (int count = 0; count < most_lines; ++count) {
            const Box& own = above->item.bounds;
            const float line = line_height(own);
            SearchedLine* next = nullptr;  // the first on its row
            for (SearchedLine& other : page_.lines) {
                const Box& box = other.item.bounds;
                if (box.y0 > own.center().y && box.y0 - own.y1 < 1.65f * line &&
                    shared_length(own.x0, own.x1, box.x0, box.x1) > 0 && box.x0 < own.x1 &&
                    (!next || (box.x0 < next->item.bounds.x0 && on_one_row(box, next->item.bounds))))
                    next = &other;
            }
            const bool is_list =
                next && next->item.text.starts_with("- ") && last.item.text.starts_with("- ");
            if (!next || is_list || !can_be_value(*next, Category::Address)) return;
            const std::string& text = next->item.text;
            std::size_t at = 0;
            const bool is_rest = is_lowercase(next_character(text, at)) || is_made_of_names(text);
            if (ends_in_province(address)) return;
            const bool is_open = patterns().open_address.matches(address);
            if (!is_open && !(is_rest && looks_like_address(text))) return;
            next->is_value = true;
            Passage::of(*next).take(page_, Category::Address, {0, text.size()});
            above = &*next;
            address = text;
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
