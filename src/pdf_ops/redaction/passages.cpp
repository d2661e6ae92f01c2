#include "pdf_ops/redaction/passages.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/name_columns.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"
#include "wording/family_names.h"

namespace lumora::pdf_ops {
namespace {

constexpr float widest_indent = 0.08f;  // of the page

float first_word_width(const DetectionItem& line) {
    if (!line.parts.empty()) return line.parts.front().bounds.width();
    const std::size_t end = std::min(line.text.find(' '), line.text.size());
    return estimate_place(line.text, line.bounds, 0, end).width();
}

// How far a line could have reached: as far as others that begin at the same place, but not into what stands
// beside it.
float right_margin(const SearchedPage& page, const Box& upper, const Box& lower) {
    const float line = line_height(upper), left = std::min(upper.x0, lower.x0),
                right = std::max(upper.x0, lower.x0);
    float margin = std::max(upper.x1, lower.x1), beside = 2;
    for (const SearchedLine& other : page.lines) {
        const Box& box = other.item.bounds;
        if (box.x0 > left - line && box.x0 < right + line && std::abs(box.y0 - upper.y0) < 15 * line)
            margin = std::max(margin, box.x1);
        if (box.x0 > upper.x1 && on_one_row(box, upper)) beside = std::min(beside, box.x0);
    }
    return std::min(margin, beside - line);
}

// `alone`: nor does anything stand before it.
bool ends_row(const SearchedPage& page, const SearchedLine& line, bool alone) {
    return std::ranges::none_of(page.lines, [&](const SearchedLine& other) {
        return &other != &line && (alone || other.item.bounds.x0 > line.item.bounds.x0) &&
               on_one_row(other.item.bounds, line.item.bounds);
    });
}

bool is_in_capitals(std::string_view text) {
    return to_upper(text) == text && to_lower(text) != text;
}

// "TUYẾT TRẮNG BRIDAL" above "88 Hoàng Văn Thụ, Thái Nguyên", not "SAI HONG" above "TAM chuyen tien"
bool parts_heading(std::string_view upper, std::string_view lower) {
    const auto is_heading = [](std::string_view line) {
        return count_words(line) > 2 && is_in_capitals(line) && !patterns().place.matches(line);
    };
    const std::string_view last = upper.substr(upper.rfind(' ') + 1);  // "HEAD HỒNG ĐỨC 5"
    return is_heading(upper) != is_heading(lower) &&
           (is_in_capitals(last) || (count_letters(last) == 0 && is_in_capitals(upper))) !=
               is_in_capitals(lower.substr(0, lower.find(' ')));
}

// "12 Lê Lợi, phường" above "Láng Hạ, Hà Nội", not "..., quận Phú Nhuận" above "Căn cứ hồ sơ"
bool parts_home(const std::string& upper, const std::string& lower) {
    const std::string text = upper + ' ' + lower;
    return std::ranges::any_of(find_homes(text, {0, text.size()}), [&](TextRange home) {
        const std::string_view rest = trim(std::string_view(text).substr(home.end));
        std::size_t at = 0;
        const bool begins_sentence = !rest.empty() && lower.find(' ') + upper.size() + 1 >= home.end &&
                                     (is_lowercase(next_character(rest, at)) || rest.starts_with(':'));
        const std::string_view below =
            std::string_view(text).substr(upper.size(), std::max(home.end, upper.size()) - upper.size());
        return home.start < upper.size() && count_letters(below) > count_digits(below) && !begins_sentence;
    });
}

// "Chị Lê An (34 Hàng" above "Gai): 500.000đ"
bool ends_within_brackets(std::string_view upper, std::string_view lower) {
    const std::size_t bracket = upper.find_last_of("()"), next = lower.find_first_of("()");
    return bracket < upper.size() && upper[bracket] == '(' && next < lower.size() && lower[next] == ')';
}

bool goes_on(const SearchedPage& page, const SearchedLine& upper, const SearchedLine& lower) {
    const Box &a = upper.item.bounds, &b = lower.item.bounds;
    const float line = std::max(line_height(a), line_height(b));
    const bool is_centered = std::abs(a.center().x - b.center().x) < 0.01f && std::abs(a.x0 - b.x0) > line;
    constexpr float least_centered = 0.5f;  // shorter lines are so for other reasons
    if (upper.is_head || lower.is_head || b.y0 - a.y1 > 0.9f * line || count_letters(upper.item.text) == 0)
        return false;
    const std::string& text = lower.item.text;
    const bool is_indented = b.x0 > a.x0 + widest_indent, is_flush_right = std::abs(a.x1 - b.x1) < 0.01f;
    if (!is_centered && is_indented && is_flush_right) return parts_home(upper.item.text, text);
    if (is_centered ? a.width() < least_centered : is_indented) return false;
    if (upper.item.text.starts_with("- ") && text.starts_with("- ")) return false;  // a list
    if (patterns().address_at_end.matches(upper.item.text) || ends_within_brackets(upper.item.text, text))
        return true;
    if (parts_heading(upper.item.text, text)) return false;
    if (parts_home(upper.item.text, text)) return true;
    std::size_t at = 0;  // "vào tài khoản" above "số 5149856400": labels begin with a capital
    const bool is_label = !is_lowercase(next_character(text, at)) && begins_other_field(lower.item);
    if (is_label || upper.item.text.ends_with(':')) return false;
    // The first word of the next line had no room left.
    const float needed = a.x1 + 0.6f * line + first_word_width(lower.item);
    return needed > right_margin(page, a, b);
}

// As a date or a number does beside the sender of a letter.
bool stands_apart(const SearchedPage& page, const Box& own) {
    constexpr float widest_gap = 6;
    float gap = 1;
    for (const SearchedLine& other : page.lines)
        if (const Box& box = other.item.bounds; box.x1 <= own.x0 && on_one_row(box, own))
            gap = std::min(gap, own.x0 - box.x1);
    return gap < 1 && gap > widest_gap * line_height(own);
}

// The nearest line below. What stands at the end of a row may go on far to the left.
SearchedLine* find_line_below(SearchedPage& page, std::size_t index) {
    const Box& own = page.lines[index].item.bounds;
    SearchedLine* next = nullptr;
    for (std::size_t i = index + 1; i < page.lines.size(); ++i) {
        const Box& box = page.lines[i].item.bounds;
        if (box.center().y <= own.y1 - 0.25f * line_height(own)) continue;
        if (box.y0 > own.y1 + line_height(own)) break;
        if (!next) next = &page.lines[i];
        if (shared_length(own.x0, own.x1, box.x0, box.x1) > 0) return &page.lines[i];
    }
    return next && ends_row(page, *next, true) && ends_row(page, page.lines[index], false) &&
                   !stands_apart(page, own)
               ? next
               : nullptr;
}

// A cell is whole, but a comma or an open address tells that somebody ended the line, or that no rule parts
// it from the next one: "chien-" above "dau4@example.com".
SearchedLine* find_rest_of_cell(SearchedPage& page, std::size_t index) {
    const SearchedLine& upper = page.lines[index];
    const auto rest =
        std::find_if(page.lines.begin() + static_cast<std::ptrdiff_t>(index) + 1, page.lines.end(),
                     [&](const SearchedLine& line) { return line.shares_column(upper); });
    if (upper.is_head || rest == page.lines.end() || begins_other_field(rest->item) ||
        rest->cell->row > upper.cell->row_end)
        return nullptr;
    const std::string &text = upper.item.text, &next = rest->item.text;
    const bool is_open = text.ends_with(',') || (text.ends_with('-') && next.contains('@')) ||
                         (text.contains('@') && is_broken_word(text, next)) || parts_home(text, next);
    return is_open ? &*rest : nullptr;
}

// Where the label of a colon begins: "... Mã khách hàng:" at its "M".
std::size_t find_label_start(std::string_view text, std::size_t from, std::size_t colon) {
    std::size_t start = colon;
    for (int words = 0; words < 6 && start > from; ++words) {
        const std::size_t end = text.find_last_not_of(' ', start - 1);
        if (end == std::string_view::npos || end < from) return from;
        const std::size_t space = text.find_last_of(' ', end);
        start = space == std::string_view::npos ? from : std::max(space + 1, from);
        std::size_t at = start;
        const char32_t first = next_character(text, at);
        if (!is_lowercase(first) && first != '(') {  // "Thanh Hóa, được biết:"
            const std::string word = without_marks(text.substr(start, end - start));
            if (text[end] == ',' && !std::string_view(" ho ngay so ten ").contains(' ' + word + ' '))
                start = end + 1;
            break;
        }
        if (start > from && std::string_view(";)").contains(text[text.find_last_not_of(' ', start - 1)]))
            break;
    }
    const bool is_name = wording::is_given_name(text.substr(start, colon - start));  // "Lê Văn Sáng: 500.000"
    const bool is_numbered = patterns().number_at_end.matches(text.substr(0, start));  // "[10.4] Tỉnh:"
    return start > from && is_name && !is_numbered ? colon : start;
}

}  // namespace

std::size_t find_field_end(const Passage& passage, std::size_t from) {
    const DetectionItem& item = passage.item;
    const std::string_view text = item.text;
    std::size_t end = text.size();
    if (const auto next = patterns().next_field.find(item.folded, item.find_folded(from)))
        end = item.offset_map[static_cast<std::size_t>(next->front().data() - item.folded.data())];
    for (std::size_t colon = text.find(':', from); colon < end; colon = text.find(':', colon + 1)) {
        const bool is_time =
            colon + 1 < text.size() && is_ascii_digit(static_cast<unsigned char>(text[colon + 1]));
        if (is_time) continue;
        end = find_label_start(text, from, colon);
        break;
    }
    // "... 6. Dân tộc: Kinh", "... [10] Fax:"
    if (end < text.size())
        if (const auto number = patterns().number_at_end.find(text.substr(0, end)))
            end = std::max(from, end - number->front().size());
    return end;
}

std::size_t find_end_at_province(const Passage& passage, TextRange address) {
    for (const Passage::Part& line : passage.lines)
        if (address.start < line.start && line.start < address.end &&
            ends_in_province(
                std::string_view(passage.item.text).substr(address.start, line.start - address.start)))
            return line.start;
    return address.end;
}

namespace {

bool is_made_of_name_words(std::string_view text) {
    const bool bare = without_marks(text) == to_lower(text);
    return count_words(text) > 2 && std::ranges::all_of(split_words(text), [&](std::string_view word) {
               return wording::is_family_name(word, bare) || wording::is_given_name(word, bare);
           });
}

}  // namespace

bool Passage::Part::is_surely_nobodys(TextRange range) const {
    bool has_words = false;
    for (const JudgedWord& word : line->words)
        if (start + word.place.start < range.end && range.start < start + word.place.end) {
            if (!word.is_surely_nobodys()) return false;
            has_words = true;
        }
    return has_words;
}

// Without the lines of which the network is sure that they hold no name and no home.
TextRange Passage::without_others(SensitiveCategory category, TextRange range) const {
    const bool is_name = category == SensitiveCategory::FullName;
    const std::string_view before = trim(std::string_view(item.text).substr(0, range.start));
    const std::string_view value = std::string_view(item.text).substr(range.start, range.end - range.start);
    const bool is_clear =  // "Bà Tình (nhà số 32/37)", "C24.04", "Tống T.T."
        before.ends_with("nhà số") || before.ends_with("số nhà") || patterns().flat.matches(value) ||
        patterns().street_abroad.matches(value) || patterns().initials.matches(value) ||
        patterns().monk.matches(value) ||
        (!is_name && patterns().house_number.matches(value));  // below "Số nhà"
    const std::string_view next = std::string_view(item.folded).substr(item.find_folded(range.end), 12);
    const bool has_number =  // "Quyết toán thuế cho Lê An, MST 8213059405"
        is_name && (patterns().tax_label.matches(next) || patterns().id_label.matches(next));
    if ((!is_name && category != SensitiveCategory::Address) || is_clear || has_number ||
        (is_name && is_addressed(item.text, range)))
        return range;
    if (is_name && (patterns().named_bank.matches(value) ||
                    patterns().lived_long_ago.matches(std::string_view(item.text).substr(range.end))))
        return {range.end, range.end};
    for (const Part& part : lines) {
        const auto& [line, start] = part;
        const std::size_t end = start + line->item.text.size();
        const std::string_view own = std::string_view(item.text).substr(range.start, end - range.start);
        const bool is_part =  // "LE" - "VAN AN", "Số nhà" - "162 đường Lê Lợi"
            range.start < end && range.end > end && (is_name ? count_words(own) == 1 : names_house(own));
        const bool is_in_column = is_name && line->column > column_of_names && is_made_of_name_words(value);
        const bool ends_province =  // "Số 268 Nguyễn Ái Quốc, Đồng" - "Nai"
            !is_name && range.start < start && range.end > start &&
            reaches_province(item.text, {range.start, start}, std::min(end, range.end));
        if (!part.is_surely_nobodys(range) || is_part || is_in_column || ends_province) continue;
        if (range.start >= start)
            range.start = std::min(end, range.end);
        else
            range.end = start;
    }
    return range;
}

// "Gia đình cô Thịnh", "DOAN BAO BINH MRS", "tại nhà 12 Lê Lợi": what stands before and behind on its line.
TextRange Passage::without_labels_around(SensitiveCategory category, TextRange value) const {
    constexpr double surely = 0.9;
    const double unlikely = category == SensitiveCategory::FullName ? 0.03 : 0.002;
    TextRange own = value;
    bool is_sure = false;
    for (const auto& [line, start] : lines) {
        const std::size_t end = start + line->item.text.size();
        TextRange seen{end, start};
        for (const JudgedWord& word : line->words)
            if (start + word.place.start < value.end && value.start < start + word.place.end &&
                word.personal > unlikely) {
                seen = {std::min(seen.start, start + word.place.start),
                        std::max(seen.end, start + word.place.end)};
                is_sure = is_sure || word.personal > surely;
            }
        if (seen.start >= seen.end) continue;
        if (start <= value.start && value.start < end) own.start = std::max(value.start, seen.start);
        if (start < value.end && value.end <= end) own.end = std::min(value.end, seen.end);
    }
    return is_sure ? own : value;
}

// "Ông Văn An": the network tells the family name from the title, also in "Ông ông Văn An" of a bad copy.
TextRange Passage::with_family_name_before(TextRange name) const {
    constexpr double maybe = 0.2, sure = 0.9;
    for (const auto& [line, start] : lines)
        for (const JudgedWord& word : line->words) {
            const std::string_view family =
                std::string_view(line->item.text).substr(word.place.start, word.place.end - word.place.start);
            std::size_t at = 0;
            const double least = is_uppercase(next_character(family, at)) ? maybe : sure;
            if (start + word.place.end + 1 == name.start && word.personal > least &&
                word.category == SensitiveCategory::FullName &&
                without_marks(family).find_first_of("aeiouy") != std::string::npos)  // not "MS"
                return {start + word.place.start, name.end};
        }
    return name;
}

// As a curriculum vitae begins: "THẠCH TƯỜNG" above "TUYẾT VÂN"
bool Passage::heads_page(const SearchedPage& page, TextRange name) const {
    const Box& own = lines.front().line->item.bounds;
    return name.start == 0 && name.end == item.text.size() && is_made_of_name_words(item.text) &&
           std::ranges::none_of(page.lines, [&](const SearchedLine& other) {
               const Box& box = other.item.bounds;
               return box.y1 <= own.y0 && shared_length(own.x0, own.x1, box.x0, box.x1) > 0;
           });
}

void Passage::take(SearchedPage& page, SensitiveCategory category, TextRange range) const {
    if (category != SensitiveCategory::FullName || !heads_page(page, range))
        range = without_others(category, range);
    if (category == SensitiveCategory::FullName || category == SensitiveCategory::Address)
        range = without_labels_around(category, range);
    if (category == SensitiveCategory::FullName)
        range = with_family_name_before(without_title(item.text, range));
    if (category == SensitiveCategory::Address)
        if (const auto unit =
                patterns().hamlet_before.find(std::string_view(item.text).substr(0, range.start)))
            range.start -= unit->front().size();
    cover(page, category, range);
}

void Passage::take_again(SearchedPage& page, SensitiveCategory category, TextRange range) const {
    cover(page, category, without_others(category, range));
}

void Passage::cover(SearchedPage& page, SensitiveCategory category, TextRange range) const {
    const std::size_t known = page.found.size();
    for (const auto& [line, start] : lines) {
        const std::size_t end = start + line->item.text.size();
        if (range.start < end && start < range.end)
            page.take_open_parts(*line, category,
                                 {std::max(range.start, start) - start, std::min(range.end, end) - start});
    }
    if (page.found.size() > known)  // else it is a part of something else
        page.remember(category, item.text, range);
}

Passage Passage::of(SearchedLine& line) {
    Passage passage;
    passage.append(line);
    return passage;
}

void Passage::append(SearchedLine& line) {
    std::string& text = item.text;
    if (!text.empty() && !is_broken_word(text, line.item.text)) text += ' ';
    lines.push_back({&line, text.size()});
    text += line.item.text;
    item = build_detection_item(text, {});
}

std::vector<Passage> join_wrapped_lines(SearchedPage& page) {
    std::vector<SearchedLine*> next(page.lines.size(), nullptr);
    std::vector<bool> begins(page.lines.size(), true);
    for (std::size_t i = 0; i < page.lines.size(); ++i) {
        const bool is_cell = page.lines[i].cell.has_value();
        SearchedLine* below = is_cell ? find_rest_of_cell(page, i) : find_line_below(page, i);
        if (!below || (!is_cell && (below->cell || !goes_on(page, page.lines[i], *below)))) continue;
        const auto at = static_cast<std::size_t>(below - page.lines.data());
        next[i] = below;
        begins[at] = false;
    }
    std::vector<Passage> passages;
    for (std::size_t i = 0; i < page.lines.size(); ++i) {
        if (!begins[i]) continue;
        Passage passage;
        for (SearchedLine* line = &page.lines[i]; line;
             line = next[static_cast<std::size_t>(line - page.lines.data())])
            passage.append(*line);
        passages.push_back(std::move(passage));
    }
    return passages;
}

}  // namespace lumora::pdf_ops
