#include "export/docx/cell_layout.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/list_marker.h"
#include "table/cell_lines.h"

namespace lumora::docx {
namespace {

// How far the values lie from the usual one, on average.
float spread(const std::vector<float>& values) {
    const float usual = percentile(values, 0.5);
    float sum = 0;
    for (const float value : values) sum += std::fabs(value - usual);
    return sum / static_cast<float>(values.size());
}

bool begins_capital(std::string_view text) {
    std::size_t start = 0;
    const char32_t c = next_character(text, start);
    return is_uppercase(c) || is_ascii_digit(c) || c == '(';
}

}  // namespace

CellLayout::CellLayout(const Box& cell, std::vector<Line> lines) : cell_(cell), lines_(std::move(lines)) {
    std::erase_if(lines_, [](const Line& line) { return is_blank(line.text); });
    const float tolerance = table::estimate_row_tolerance(lines_);
    table::sort_lines_into_rows(lines_, tolerance);
    float row_center = 0;
    for (const Line& line : lines_) {
        const Box box = polygon_box(line.polygon);
        if (rows_.empty() || box.center().y - row_center > tolerance) {
            rows_.push_back({box, std::string(trim(line.text))});
            row_center = box.center().y;
        } else {
            rows_.back().box = united(rows_.back().box, box);
            rows_.back().text.append(1, ' ').append(trim(line.text));
        }
    }
    if (rows_.empty()) return;
    std::vector<float> heights;
    for (const Row& row : rows_) heights.push_back(row.box.height());
    height_ = percentile(std::move(heights), 0.5);
}

bool CellLayout::begins_paragraph(std::size_t row) const {
    const Row &before = rows_[row - 1], &own = rows_[row];
    const auto marker = layout::split_list_marker(own.text);
    if (marker && marker->marker.size() <= 3) return true;  // "2024." ends a sentence
    if (!begins_capital(own.text) || align() == Align::Center) return false;
    const float letter = own.box.width() / static_cast<float>(count_characters(own.text));
    const float first_word = letter * static_cast<float>(count_characters(split_words(own.text).front()) + 1);
    float right = 0;
    for (const Row& r : rows_) right = std::max(right, r.box.x1);
    return before.box.x1 + first_word + height_ < right;
}

std::string CellLayout::part_text(std::string text) const {
    std::string letters;
    for (const Row& row : rows_) letters += without_spaces(row.text);
    if (letters != without_spaces(text)) return text;
    std::size_t at = 0;
    for (std::size_t i = 0; i + 1 < rows_.size(); ++i) {
        for (std::size_t left = without_spaces(rows_[i].text).size(); left > 0; ++at) left -= text[at] != ' ';
        if (at < text.size() && text[at] == ' ' && begins_paragraph(i + 1)) text[at++] = '\n';
    }
    return text;
}

std::optional<float> CellLayout::side_room() const {
    if (rows_.empty()) return std::nullopt;
    float widest = 0;
    for (const Row& row : rows_) widest = std::max(widest, row.box.width());
    return (cell_.width() - widest) / 2;
}

std::optional<Align> CellLayout::align() const {
    if (rows_.empty()) return std::nullopt;
    std::vector<float> lefts, rights, centers;
    Box text = rows_.front().box;
    for (const Row& row : rows_) {
        lefts.push_back(row.box.x0);
        rights.push_back(row.box.x1);
        centers.push_back(row.box.center().x);
        text = united(text, row.box);
    }
    const float left_spread = spread(lefts), right_spread = spread(rights), spread_inside = spread(centers);
    const float slight = 0.2f * height_;
    if (left_spread > slight || right_spread > slight) {
        if (left_spread <= slight) return Align::Left;
        if (spread_inside < 0.6f * std::min(left_spread, right_spread)) return Align::Center;
        return right_spread <= slight ? Align::Right : Align::Left;
    }
    // One line, or lines of one length: the room beside them tells.
    const float left = text.x0 - cell_.x0, right = cell_.x1 - text.x1, room = left + right;
    if (room < 1.5f * height_) return std::nullopt;
    if (std::fabs(left - right) <= std::max(0.2f * room, 0.5f * height_)) return Align::Center;
    return left < right ? Align::Left : Align::Right;
}

std::optional<bool> CellLayout::at_top() const {
    if (rows_.empty()) return std::nullopt;
    const float above = rows_.front().box.y0 - cell_.y0, below = cell_.y1 - rows_.back().box.y1;
    if (above + below < 1.5f * height_) return std::nullopt;
    return below - above > 0.35f * (above + below);
}

}  // namespace lumora::docx
