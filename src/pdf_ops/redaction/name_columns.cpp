#include "pdf_ops/redaction/name_columns.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <string_view>

#include "base/text.h"
#include "pdf_ops/redaction/homes.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {
namespace {

// Points of a logistic regression over the cells of some 3,000 pages, rounded.
constexpr double whole_cell = 2, two_syllables = 1.9, in_table = 0.4, price_beside = -1.2, label_beside = 2,
                 other_cells = 0.6, other_lines = 0.4;
constexpr double most_of_cell = 4, most_of_neighbor = 3, most_of_neighbors = 10, neighbor = 1.1;
constexpr float longest_gap = 4.5f;  // between the tops of two lines, by their height

// "5. Lê An - 0912 345 678"
TextRange first_field(std::string_view line) {
    const auto first = patterns().first_field.find(line);
    if (!first) return {};
    const std::string_view field = trim(first->back());
    const auto start = static_cast<std::size_t>(field.data() - line.data());
    return {start, start + field.size()};
}

std::string_view text_of(const SearchedLine& line, TextRange range) {
    return std::string_view(line.item.text).substr(range.start, range.end - range.start);
}

bool is_aligned(const Box& a, const Box& b) {
    const float most = 0.25f * line_height(a);
    return std::abs(a.x0 - b.x0) < most || std::abs(a.x1 - b.x1) < most ||
           std::abs(a.center().x - b.center().x) < most;
}

struct Cell {
    SearchedLine* line;
    std::optional<double> points;
    bool in_capitals;
};

// What the cells above and below, which begin, end or lie in the middle at the same place, say.
double weigh_neighbors(std::span<const Cell> cells, std::size_t own) {
    const Box& bounds = cells[own].line->item.bounds;
    const float height = line_height(bounds);
    double sum = 0;
    int count_same = 0;
    for (const std::ptrdiff_t way : {1, -1}) {
        float last = bounds.y0;
        for (auto i = static_cast<std::ptrdiff_t>(own) + way; i >= 0 && i < std::ssize(cells); i += way) {
            const Cell& cell = cells[static_cast<std::size_t>(i)];
            const Box& box = cell.line->item.bounds;
            const float gap = std::abs(box.y0 - last);
            if (gap > longest_gap * height) break;
            const bool is_same = cell.line->item.text == cells[own].line->item.text;  // a ware, a prize
            if (gap < 0.5f * height || (!cell.points && !is_same) || !is_aligned(bounds, box)) continue;
            count_same += is_same;
            // Titles stand above a name in capitals, too: "THẺ NHÂN VIÊN".
            sum += is_same            ? -most_of_neighbor
                   : cell.in_capitals ? std::max(*cell.points, -1.0)
                                      : *cell.points;
            last = box.y0;
        }
    }
    return std::clamp(sum, -most_of_neighbors, most_of_neighbors) - most_of_neighbor * count_same;
}

}  // namespace

void weigh_columns(SearchedPage& page) {
    std::vector<Cell> cells;
    for (SearchedLine& line : page.lines) {
        const std::string_view field = text_of(line, first_field(line.item.text));
        Cell& cell = cells.emplace_back(&line, std::nullopt, to_upper(field) == field);
        if (is_province(field)) continue;  // of anybody's home
        if (const auto name = weigh_name(field))
            cell.points = std::clamp(name->points + neighbor, -most_of_neighbor, most_of_neighbor);
    }
    for (std::size_t i = 0; i < cells.size(); ++i) {
        SearchedLine& line = *cells[i].line;
        const Box& own = line.item.bounds;
        bool is_in_table = false, has_price = false;
        const SearchedLine* before = nullptr;  // "Người nộp", "Chủ nhà"
        for (const SearchedLine& other : page.lines)
            if (&other != &line && on_one_row(other.item.bounds, own)) {
                is_in_table = true;
                if (other.item.bounds.x1 < own.x0 &&
                    (!before || other.item.bounds.x0 > before->item.bounds.x0))
                    before = &other;
                has_price = has_price || patterns().amount.matches(other.item.text);
            }
        const double neighbors = weigh_neighbors(cells, i);
        if (is_in_table)
            line.column += in_table + other_cells * neighbors;
        else if (neighbors > 0)  // else headings
            line.column += other_lines * neighbors;
        line.column += line.head;
        if (has_price) line.column += price_beside;
        if (before && is_label_of_person(before->item.text) && !weigh_name(before->item.text))
            line.column += label_beside;
    }
}

TextRange find_leading_name(const SearchedLine& line, double support) {
    const TextRange field = first_field(line.item.text);
    const std::string_view text = text_of(line, field);
    const auto name = weigh_name(text);
    if (!name) return {};
    const bool is_short = count_words(text) == 2;
    const double own = std::min(name->points + (is_short ? two_syllables : 0), most_of_cell);
    if (own + whole_cell + line.column + support < 0) return {};
    const TextRange range{field.start + name->range.start, field.start + name->range.end};
    const std::string_view rest = std::string_view(line.item.text).substr(range.end);
    const bool is_street = is_short && field.start == 0 && patterns().ward_after.matches(rest);
    return is_street || names_place(line.item.text, range) ? TextRange{} : range;
}

std::vector<TextRange> find_names(const SearchedLine& line, double support) {
    constexpr std::size_t fewest_digits = 9;
    if (line.column < 0 && std::ranges::any_of(line.taken, [&](TextRange taken) {
            return count_digits(text_of(line, taken)) >= fewest_digits;
        }))  // "Quyết toán thuế cho Lê An, MST 8213059405", beside a price
        return find_persons(line.item.text, support);
    if (line.head <= below_things && line.item.text.contains(',')) return {};  // streets on a way
    std::vector<TextRange> names = find_persons(line.item.text, support);
    const TextRange cell = first_field(line.item.text);
    const std::string_view text = text_of(line, cell);
    const auto whole = weigh_name(text);
    constexpr double surely_none = -15;
    const bool is_none = (whole && whole->points < surely_none) ||
                         (line.column < 0 && find_persons(text, support + line.column).empty());
    std::erase_if(names, [&](TextRange name) {
        return name.start < cell.end && (is_none || (whole && name.end - name.start == text.size()));
    });
    const TextRange first = find_leading_name(line, support);
    if (first.start == first.end) return names;
    std::erase_if(names, [&](TextRange name) { return name.start < cell.end; });
    names.insert(names.begin(), first);
    return names;
}

}  // namespace lumora::pdf_ops
