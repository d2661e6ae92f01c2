#include "export/docx/tables/cell_layout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "base/numbers.h"
#include "base/text.h"
#include "document/print/type_width.h"
#include "layout/lines/line_view.h"
#include "table/cells/cell_lines.h"
#include "wording/list_marker.h"
#include "wording/sentence.h"

namespace lumora::docx {
namespace {

using namespace document;

bool begins_capital(std::string_view text) {
    std::size_t start = 0;
    const char32_t c = next_character(text, start);
    return is_uppercase(c) || is_ascii_digit(c) || c == '(';
}

}  // namespace

CellLayout::Row::Row(const Line& first, float cell_left)
    : box(polygon_box(first.polygon)),
      text(trim(first.text)),
      width(line_width_in_ems(first)),
      first_word(text_width_in_ems(first_part(first.text), line_style(first), line_typeface(first))),
      pieces{{0, box.x0 - cell_left, box.x1 - cell_left}} {}

void CellLayout::Row::add(const Line& line, float cell_left) {
    const Box own = polygon_box(line.polygon);
    if (own.x0 - box.x1 > 1.5f * own.height())
        pieces.push_back({without_spaces(text).size(), own.x0 - cell_left});
    pieces.back().end = own.x1 - cell_left;
    box = united(box, own);
    text.append(1, ' ').append(trim(line.text));
    width += blank_width_in_ems + line_width_in_ems(line);
}

CellLayout::CellLayout(const Box& cell, std::vector<Line> lines) : cell_(cell) {
    std::erase_if(lines, [](const Line& line) { return is_blank(line.text); });
    turn_ = table::common_turn(lines);
    cell_ = level_box(cell_, turn_);
    if (turn_ != TextTurn::None)
        for (Line& line : lines) line.polygon = box_polygon(level_box(polygon_box(line.polygon), turn_));
    const float tolerance = table::estimate_row_tolerance(lines);
    for (std::vector<Line>& row : table::group_lines_into_rows(std::move(lines), tolerance)) {
        rows_.emplace_back(row.front(), cell_.x0);
        for (const Line& line : std::span(row).subspan(1)) rows_.back().add(line, cell_.x0);
        std::ranges::move(row, std::back_inserter(lines_));
    }
    if (rows_.empty()) return;
    std::vector<float> heights;
    for (const Row& row : rows_) heights.push_back(row.box.height());
    height_ = percentile(std::move(heights), 0.5);
    // The words of a justified line in a narrow cell can stand apart as well.
    is_spaced_ = cell_.width() > 25 * height_ &&
                 std::ranges::any_of(rows_, [](const Row& row) { return row.pieces.size() > 1; });
}

std::vector<std::vector<CellLayout::Piece>> CellLayout::spaced_rows() const {
    std::vector<std::vector<Piece>> rows;
    for (const Row& row : rows_)
        if (is_spaced_) rows.push_back(row.pieces);
    return rows;
}

bool CellLayout::begins_paragraph(std::size_t row) const {
    if (is_spaced_ || turn_ != TextTurn::None) return true;
    const Row &before = rows_[row - 1], &own = rows_[row];
    const auto marker = wording::split_list_marker(own.text);
    if (marker && marker->marker.size() <= 3) return true;  // "2024." ends a sentence
    if (!begins_capital(own.text)) return false;
    if (wording::is_labelled_entry(own.text) && wording::is_labelled_entry(before.text)) return true;
    const float step = own.box.center().y - before.box.center().y;
    const bool as_others = fills_width() && step <= usual_step() + 0.2f * height_;
    if (step > 1.25f * height_ && !as_others) return true;
    // Whoever set the text began anew when the first word had room at the end of the line before.
    const float first_word = own.box.width() * own.first_word / own.width + 0.3f * height_;
    if (align() == Align::Center) return before.box.width() + first_word + 2 * height_ < cell_.width();
    // There is as much room at the right as at the left. Lines of an address end long before it.
    float left = cell_.x1, right = 0;
    for (const Row& r : rows_) left = std::min(left, r.box.x0), right = std::max(right, r.box.x1);
    right = std::max(right, cell_.x1 - std::max(left - cell_.x0, 0.5f * height_));
    return before.box.x1 + first_word + 0.3f * height_ < right;
}

float CellLayout::usual_step() const {
    std::vector<float> steps;
    for (std::size_t i = 1; i < rows_.size(); ++i)
        steps.push_back(rows_[i].box.center().y - rows_[i - 1].box.center().y);
    return percentile(std::move(steps), 0.5);
}

bool CellLayout::fills_width() const {
    constexpr std::ptrdiff_t enough = 3;
    float right = 0;
    for (const Row& row : rows_) right = std::max(right, row.box.x1);
    const auto full = std::count_if(rows_.begin(), rows_.end() - 1,
                                    [&](const Row& row) { return right - row.box.x1 <= 0.15f * height_; });
    return full >= enough && 2 * full >= std::ssize(rows_);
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

std::vector<LineRoom> CellLayout::rooms() const {
    std::vector<LineRoom> rooms;
    for (std::size_t i = 0; i < rows_.size(); ++i) {
        const bool goes_on = i + 1 < rows_.size() && !begins_paragraph(i + 1);
        rooms.push_back({rows_[i].width, goes_on
                                             ? rows_[i].width + blank_width_in_ems + rows_[i + 1].first_word
                                             : std::numeric_limits<float>::infinity()});
    }
    return rooms;
}

std::vector<CellLayout::Step> CellLayout::steps() const {
    std::vector<Step> steps;
    for (std::size_t i = 1; i < rows_.size(); ++i)
        steps.push_back({rows_[i].box.center().y - rows_[i - 1].box.center().y, begins_paragraph(i)});
    return steps;
}

std::vector<CellLayout::Place> CellLayout::paragraph_places() const {
    std::vector<Place> places;
    for (std::size_t i = 0; i < rows_.size(); ++i) {
        const float left = rows_[i].box.x0 - cell_.x0, right = cell_.x1 - rows_[i].box.x1;
        std::optional<Align> align;
        if (std::min(left, right) > 1.5f * height_ && std::fabs(left - right) <= 0.6f * height_)
            align = Align::Center;
        else if (right < height_ && left > cell_.width() / 2)
            align = Align::Right;
        else if (left < 3 * height_ && right > cell_.width() / 4)
            align = Align::Left;
        if (i == 0 || begins_paragraph(i))
            places.push_back({rows_[i].box.y0, align});
        else if (places.back().align != align)
            places.back().align.reset();
    }
    return places;
}

std::optional<float> CellLayout::free_height() const {
    if (rows_.empty()) return std::nullopt;
    return cell_.height() - (rows_.back().box.center().y - rows_.front().box.center().y);
}

float CellLayout::longest_line() const {
    float longest = 0;
    for (const Row& row : rows_) longest = std::max(longest, row.width);
    return longest;
}

std::optional<float> CellLayout::side_room() const {
    if (rows_.empty()) return std::nullopt;
    float widest = 0;
    for (const Row& row : rows_) widest = std::max(widest, row.box.width());
    return (cell_.width() - widest) / 2;
}

std::optional<Align> CellLayout::align() const {
    if (rows_.empty()) return std::nullopt;
    if (is_spaced_) return Align::Left;
    if (const auto told = told_by_short_lines())
        return told == Align::Left && fills_width() ? Align::Justified : told;
    // One line, or lines of one length: the room beside them tells.
    Box text = rows_.front().box;
    for (const Row& row : rows_) text = united(text, row.box);
    const float left = text.x0 - cell_.x0, right = cell_.x1 - text.x1, room = left + right;
    if (room < 1.5f * height_) return fills_width() ? std::optional(Align::Justified) : std::nullopt;
    if (std::fabs(left - right) <= std::max(0.2f * room, 0.5f * height_)) return Align::Center;
    return left < right ? Align::Left : Align::Right;
}

std::optional<Align> CellLayout::told_by_short_lines() const {
    if (rows_.empty()) return std::nullopt;
    const float slight = 0.2f * height_;
    const Box widest =
        std::ranges::max_element(rows_, {}, [](const Row& row) { return row.box.width(); })->box;
    std::size_t left = 0, center = 0, right = 0;
    for (const Row& row : rows_) {
        const float before = row.box.x0 - widest.x0, behind = widest.x1 - row.box.x1;
        const bool indented = rows_.size() > 2 && &row == &rows_.front() && behind <= slight;
        if (indented || before + behind <= 2 * slight) continue;
        const float share = before / (before + behind);
        ++(share < 0.3f ? left : share > 0.7f ? right : center);
    }
    if (left + center + right == 0) return std::nullopt;
    return left >= std::max(center, right) ? Align::Left : center >= right ? Align::Center : Align::Right;
}

float CellLayout::place(Align align) const {
    Box text = rows_.front().box;
    for (const Row& row : rows_) text = united(text, row.box);
    const float left = text.x0 - cell_.x0, right = text.x1 - cell_.x1;
    return (align == Align::Left ? left : align == Align::Right ? right : (left + right) / 2) / height_;
}

std::optional<bool> CellLayout::at_top() const {
    if (rows_.empty()) return std::nullopt;
    const float above = rows_.front().box.y0 - cell_.y0, below = cell_.y1 - rows_.back().box.y1;
    if (above + below < 1.5f * height_) return std::nullopt;
    return below - above > 0.35f * (above + below);
}

CellLayout lay_out_cell(const Page& page, const lumora::Table& table, const TableCell& cell) {
    return {polygon_box(cell.polygon), table::collect_lines_in_cell(page.index, table.id, cell, page.lines)};
}

}  // namespace lumora::docx
