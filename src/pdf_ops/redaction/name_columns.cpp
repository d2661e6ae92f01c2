#include "pdf_ops/redaction/name_columns.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

#include "base/text.h"
#include "pdf_ops/redaction/person_names.h"
#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {
namespace {

constexpr double most_in_cell = 6, least_in_cell = -8, mixed_words = -4, head_of_things = -4,
                 label_of_person = 2, least_column = -6;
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

// "Thép Hòa Phát phi 10": begins like a name and goes on otherwise.
bool is_mixed(std::string_view field) {
    const auto words = split_words(field);
    const auto small = std::ranges::count_if(words, [](std::string_view word) {
        std::size_t at = 0;
        return !is_uppercase(next_character(word, at));
    });
    std::size_t at = 0;
    return words.size() > 2 && words.size() < 8 && is_uppercase(next_character(field, at)) && small > 0 &&
           small + 1 < static_cast<std::ptrdiff_t>(words.size()) && !patterns().place.matches(field);
}

// The nearest cell to the left on the same row.
const SearchedLine* find_cell_before(const SearchedPage& page, const SearchedLine& line) {
    const SearchedLine* nearest = nullptr;
    for (const SearchedLine& other : page.lines)
        if (other.item.bounds.x1 <= line.item.bounds.x0 && on_one_row(other.item.bounds, line.item.bounds) &&
            (!nearest || other.item.bounds.x1 > nearest->item.bounds.x1))
            nearest = &other;
    return nearest;
}

bool has_cell_behind(const SearchedPage& page, const SearchedLine& line) {
    return std::ranges::any_of(page.lines, [&](const SearchedLine& other) {
        return other.item.bounds.x0 >= line.item.bounds.x1 && on_one_row(other.item.bounds, line.item.bounds);
    });
}

struct Cell {
    SearchedLine* line;
    std::optional<double> points;
    bool is_in_table;  // others stand on its row
};

class Column {
  public:
    Column(const std::vector<Cell>& cells, std::size_t own)
        : cells_(cells), own_(cells[own].line->item.bounds) {
        walk(own, 1);
        walk(own, -1);
    }

    [[nodiscard]] double points(bool is_in_table) const {
        double points = sum_ / (count_ + 1);
        // Cards and letters have other lines around a name, too.
        if (points < 0 && !(is_in_table && (count_ > 2 || is_of_things_))) points = 0;
        if (is_of_things_) return std::max(points + head_of_things, least_column);
        return is_of_people_ ? std::max(points, 0.0) + label_of_person : std::max(points, least_column);
    }

  private:
    void walk(std::size_t from, std::ptrdiff_t way) {
        const float height = line_height(own_);
        float last = own_.y0;
        for (auto i = static_cast<std::ptrdiff_t>(from) + way;
             i >= 0 && i < static_cast<std::ptrdiff_t>(cells_.size()); i += way) {
            const Cell& cell = cells_[static_cast<std::size_t>(i)];
            const Box& box = cell.line->item.bounds;
            const float gap = std::abs(box.y0 - last);
            if (gap > longest_gap * height) break;
            if (gap < 0.5f * height || shared_length(box.x0, box.x1, own_.x0, own_.x1) <= 0) continue;
            if (way < 0 && patterns().things_head.matches(cell.line->item.folded)) {
                is_of_things_ = true;
                break;
            }
            if (way < 0 && !cell.points && is_label_of_person(cell.line->item.text)) is_of_people_ = true;
            if (!cell.points || !is_aligned(own_, box)) continue;
            sum_ += *cell.points;
            ++count_;
            last = box.y0;
        }
    }

    const std::vector<Cell>& cells_;
    Box own_;
    double sum_ = 0;
    int count_ = 0;
    bool is_of_things_ = false, is_of_people_ = false;  // as the head says
};

}  // namespace

void weigh_columns(SearchedPage& page) {
    std::vector<Cell> cells;
    for (SearchedLine& line : page.lines) {
        const std::string_view field = text_of(line, first_field(line.item.text));
        const SearchedLine* before = find_cell_before(page, line);
        Cell& cell = cells.emplace_back(&line, std::nullopt, before || has_cell_behind(page, line));
        if (const auto name = weigh_name(field))
            cell.points = std::clamp(name->points, least_in_cell, most_in_cell);
        else if (cell.is_in_table && is_mixed(field))
            cell.points = mixed_words;
        if (before && is_label_of_person(before->item.text)) line.column = label_of_person;
    }
    for (std::size_t i = 0; i < cells.size(); ++i)
        if (cells[i].points) cells[i].line->column += Column(cells, i).points(cells[i].is_in_table);
}

TextRange find_leading_name(const SearchedLine& line, double support) {
    const TextRange field = first_field(line.item.text);
    const std::string_view text = text_of(line, field);
    const auto name = weigh_name(text);
    if (line.column < -2) support = std::min(support, 0.0);  // other wares stand near it
    if (!name || name->points + line.column + support < 0) return {};
    if (line.column <= 0 && !is_persons_name(text, support + line.column)) return {};
    const TextRange range{field.start + name->range.start, field.start + name->range.end};
    return names_place(line.item.text, range) ? TextRange{} : range;
}

std::vector<TextRange> find_names(const SearchedLine& line, double support) {
    constexpr std::size_t longest_cell = 7;  // words
    std::vector<TextRange> names = find_persons(line.item.text, support);
    const TextRange cell = first_field(line.item.text);
    const auto drop_from_cell = [&] {
        std::erase_if(names, [&](TextRange name) { return name.start < cell.end; });
    };
    const std::string_view text = text_of(line, cell);
    if (line.column < 0 && count_words(text) <= longest_cell &&
        find_persons(text, support + line.column).empty())
        drop_from_cell();
    if (const TextRange first = find_leading_name(line, support); first.start < first.end) {
        drop_from_cell();
        names.insert(names.begin(), first);
    }
    return names;
}

}  // namespace lumora::pdf_ops
