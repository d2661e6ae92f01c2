#include "pdf_ops/redaction/nearby_data.h"

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/name_columns.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"
#include "pdf_ops/redaction/things.h"

namespace lumora::pdf_ops {
namespace {

using Category = SensitiveCategory;

// What speaks for names. Names of towns stand near each other, too.
constexpr double near_data = 4.5, near_names = 3, cell_near_data = 1;

bool is_more_than_name(std::string_view found) {
    return found.find_first_of("0123456789@,") != std::string_view::npos;
}

// Phones on desks are those of offices: "0213.3796.888".
bool is_of_person(std::string_view found) {
    constexpr std::size_t digits_of_desk_phone = 11;
    const std::size_t first = found.find_first_of("0123456789");
    return first == std::string_view::npos || !found.substr(first).starts_with("02") ||
           count_digits(found) != digits_of_desk_phone;
}

constexpr std::string_view latest_year = "2010";  // of a birth

class NearbySearch {
  public:
    NearbySearch(SearchedPage& page, const Passage& passage)
        : page_(page), passage_(passage), own_(passage.lines.front().line->item.bounds) {
        for (const Passage::Part& line : passage.lines) own_ = united(own_, line.line->item.bounds);
    }

    void find_all() const {
        const auto is_any = [](std::string_view) { return true; };
        const bool is_within = !taken().empty(), is_near = stands_near(is_any);
        const double support = stands_near(is_more_than_name) ? near_data : near_names;
        find_homes(stands_near(is_of_person));
        if (is_within || is_near) find_numbers_of_person();
        if (is_within) find_names_in_fields(support + std::min(passage_.lines.front().line->column, 0.0));
        if (is_near) find_whole_lines(stands_near(is_more_than_name) ? cell_near_data : 0);
    }

  private:
    // `is_near`: so that they need no label.
    void find_homes(bool is_near) const {
        for (const TextRange open : split(taken())) {
            const bool goes_on =
                open.start > 0 && std::string_view("-–").contains(trim(part(open)).substr(0, 1));
            for (const TextRange home : pdf_ops::find_homes(text(), open, goes_on ? 1 : 2))
                if ((is_near || follows_label(home.start)) &&
                    !is_address_of_thing(text(), find_owner(home.start)) &&
                    !patterns().mall.matches(part(home)))
                    take(Category::Address,
                         is_house_alone(part(home))
                             ? TextRange{home.start + part(home).rfind(' ') + 1, home.end}
                             : TextRange{home.start,
                                         std::min(home.end, find_field_end(passage_, home.start))});
        }
        if (!is_near) return;
        for (std::size_t at = 0; const auto town = patterns().town_of_person.find(text(), at);) {
            const auto start = static_cast<std::size_t>(town->back().data() - text().data());
            const TextRange home{start, find_address_end(text(), {start, text().size()})};
            if (is_province(part(home))) take(Category::Address, home);
            at = std::max(home.end, start + 1);
        }
    }

    // "Bà Tình (nhà số 32/37): 200.000"
    static bool is_house_alone(std::string_view home) { return names_house(home.substr(0, home.rfind(' '))); }

    // "Nơi dùng điện: 12 Trần Phú, Huế", not "Xưởng: ...". What "Địa chỉ: ..." is, was told before.
    [[nodiscard]] bool follows_label(std::size_t home) const {
        const std::string_view before = trim(text().substr(0, home));
        const std::string_view label = before.substr(before.find_last_of(".;(,") + 1);
        return before.ends_with(':') && !is_address_of_thing(before, before.size() - 1) &&
               !patterns().address.matches(without_marks(label));
    }

    // "Lê Minh Trường, 12 Trần Phú, Huế": no school's, but a firm's when the firm is called after him.
    [[nodiscard]] std::size_t find_owner(std::size_t home) const {
        for (const TextRange data : taken())
            if (data.end <= home && count_letters_and_digits(part({data.end, home})) == 0) return data.start;
        return home;
    }

    // "Lê An, 0912 345 678, thẻ 123456789"
    void find_numbers_of_person() const {
        if (page_.names_person_beside(*passage_.lines.front().line) && !follows_other_number())
            for (const TextRange phone : find_numbers(text(), patterns().phone)) take(Category::Phone, phone);
        for (TextRange open : split(taken()))
            while (const auto number =
                       patterns().number_of_person.find(text().substr(0, open.end), open.start)) {
                const auto start = static_cast<std::size_t>(number->front().data() - text().data());
                if (start >= open.end) break;
                open.start = start + number->front().size();
                if (!patterns().other_number.matches(without_marks(text().substr(0, start))) &&
                    !(count_words(text().substr(0, start)) < 2 && follows_other_number()))
                    take(Category::BankAccount, {start, open.start});
            }
    }

    // "Mã tham chiếu | 1102026004852600", or below the head of its column
    [[nodiscard]] bool follows_other_number() const {
        const SearchedLine& own = *passage_.lines.front().line;
        return std::ranges::any_of(page_.lines, [&](const SearchedLine& label) {
            const bool is_before = label.item.bounds.x1 <= own_.x0 && on_one_row(label.item.bounds, own_);
            return (is_before || label.shares_column(own)) &&
                   patterns().other_number.matches(label.item.folded);
        });
    }

    void find_names_in_fields(double support) const {
        const std::vector<TextRange> known = taken();
        for (const TextRange field : split(separators(patterns().separator))) {
            if (is_persons_name(part(field), support)) take(Category::FullName, field);
            const bool follows_data = std::ranges::any_of(known, [&](TextRange data) {
                return data.end <= field.start &&
                       count_letters_and_digits(part({data.end, field.start})) == 0;
            });
            if (follows_data && is_province(part(field)) && !is_address_of_thing(text(), field.start))
                take(Category::Address, field);
        }
        for (const TextRange data : known)
            if (const auto home = patterns().home_in_brackets.find(text().substr(data.end))) {
                const auto start = static_cast<std::size_t>(home->back().data() - text().data());
                take(Category::Address, {start, start + home->back().size()});
            }
        for (const TextRange data : known) {  // "Lê An (1/2/1990)", "Lê An – 1990"
            if (count_digits(text().substr(data.end - 1, 1)) > 0) continue;  // of an identity card: its issue
            std::size_t start = data.end;
            for (std::size_t next = start; next < text().size(); start = next)
                if (!std::u32string_view(U" ,;(|/–-").contains(next_character(text(), next))) break;
            // A bad copy may have lost "sinh": "Lê An, năm 1990".
            const std::string_view rest = text().substr(start), year = "năm ";
            if (rest.starts_with(year)) start += year.size();
            const auto date = patterns().date.find(text().substr(start));
            if (!date) continue;
            const TextRange birth{start, start + date->front().size()};
            // "..., năm 1998 gia đình có để lại lối đi"
            const bool begins_sentence = rest.starts_with(year) && begins_small(text().substr(birth.end));
            const std::string_view latest =
                patterns().child_before.matches(text().substr(0, data.start)) ? "2100" : latest_year;
            if (!begins_sentence &&
                (is_year_of_birth(date->front(), latest) || is_date_of_birth(date->front(), latest)))
                take(Category::BirthDate, birth);
        }
    }

    // "Lê An" above "Kế toán" and "0912 345 678", a date in the margin of a curriculum vitae.
    void find_whole_lines(double support) const {
        for (const auto& [line, start] : passage_.lines) {
            const TextRange name = find_leading_name(*line, support);
            const TextRange person{start + name.start, start + name.end};
            if (name.start < name.end && !names_place(text(), person)) take(Category::FullName, person);
            // "25/07/1989 Đinh Diệu Huấn": a row of a list, too.
            std::size_t open = line->item.text.size();
            for (const TextRange data : line->taken) open = std::min(open, data.start);
            const std::string_view before = trim(part({start, start + open}));
            const auto date = patterns().date.find(before);  // "14/07/1997 | 0898 264 180", also read as "1"
            if (date && !line->has_other_date && is_date_of_birth(date->front(), latest_year) &&
                patterns().sex_after_birth.matches(before.substr(date->front().size())))
                take(Category::BirthDate, {start, start + date->front().size()});
        }
    }

    [[nodiscard]] std::string_view text() const { return passage_.item.text; }
    [[nodiscard]] std::string_view part(TextRange range) const {
        return text().substr(range.start, range.end - range.start);
    }

    void take(Category category, TextRange range) const { passage_.take(page_, category, range); }

    // On the same row, or a few lines above or below.
    [[nodiscard]] bool stands_near(bool (*is_data)(std::string_view)) const {
        return std::ranges::any_of(page_.lines, [&](const SearchedLine& other) {
            constexpr float most_lines = 3.5f;
            const Box& box = other.item.bounds;
            const float gap = std::max(own_.y0, box.y0) - std::min(own_.y1, box.y1);
            return std::ranges::any_of(other.taken,
                                       [&](TextRange range) {
                                           return is_data(std::string_view(other.item.text)
                                                              .substr(range.start, range.end - range.start));
                                       }) &&
                   (on_one_row(box, own_) || (gap < most_lines * line_height(box) &&
                                              shared_length(own_.x0, own_.x1, box.x0, box.x1) > 0));
        });
    }

    [[nodiscard]] std::vector<TextRange> taken() const {
        std::vector<TextRange> ranges;
        for (const auto& [line, start] : passage_.lines)
            for (const TextRange range : line->taken)
                ranges.push_back({start + range.start, start + range.end});
        return ranges;
    }

    [[nodiscard]] std::vector<TextRange> separators(const Pattern& signs) const {
        std::vector<TextRange> ranges = taken();
        for (std::size_t at = 0; const auto sign = signs.find(text(), at);) {
            const auto start = static_cast<std::size_t>(sign->front().data() - text().data());
            ranges.push_back({start, at = start + sign->front().size()});
        }
        return ranges;
    }

    // What lies between the ranges.
    [[nodiscard]] std::vector<TextRange> split(std::vector<TextRange> ranges) const {
        ranges.push_back({text().size(), text().size()});
        std::ranges::sort(ranges, {}, &TextRange::start);
        std::vector<TextRange> open;
        std::size_t start = 0;
        for (const TextRange range : ranges) {
            if (start < range.start) open.push_back({start, range.start});
            start = std::max(start, range.end);
        }
        return open;
    }

    SearchedPage& page_;
    const Passage& passage_;
    Box own_;
};

// "06 | 03 | 2008" in the row of a person
void find_parted_births(SearchedPage& page) {
    const auto is_number = [](const SearchedLine& line, std::string_view least, std::string_view most) {
        const std::string_view text = line.item.text;
        return text.size() == most.size() && count_digits(text) == text.size() && least <= text &&
               text <= most;
    };
    const auto find_next = [&](const SearchedLine& line) {
        SearchedLine* next = nullptr;
        for (SearchedLine& other : page.lines)
            if (const Box& box = other.item.bounds; box.x0 >= line.item.bounds.x1 &&
                                                    on_one_row(box, line.item.bounds) &&
                                                    (!next || box.x0 < next->item.bounds.x0))
                next = &other;
        return next;
    };
    for (SearchedLine& day : page.lines) {
        if (!is_number(day, "01", "31")) continue;
        SearchedLine* month = find_next(day);
        SearchedLine* year = month && is_number(*month, "01", "12") ? find_next(*month) : nullptr;
        if (!year || !is_number(*year, "1920", "2030") ||
            std::ranges::none_of(page.lines, [&](const SearchedLine& other) {
                return !other.taken.empty() && on_one_row(other.item.bounds, day.item.bounds);
            }))
            continue;
        for (SearchedLine* part : {&day, month, year})
            Passage::of(*part).take(page, Category::BirthDate, {0, part->item.text.size()});
    }
}

}  // namespace

void find_nearby_data(SearchedPage& page, std::span<const Passage> passages) {
    // What is found stands near more.
    for (std::size_t found = page.found.size() + 1; found != page.found.size();) {
        found = page.found.size();
        for (const Passage& passage : passages) NearbySearch(page, passage).find_all();
    }
    find_parted_births(page);
}

}  // namespace lumora::pdf_ops
