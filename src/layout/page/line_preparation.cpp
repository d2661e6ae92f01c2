#include "layout/page/line_preparation.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "base/text.h"
#include "base/text_turn.h"
#include "layout/lines/letterhead_parts.h"
#include "layout/page/pen_marks.h"
#include "store/line_flags.h"
#include "table/cells/cell_lines.h"
#include "table/record/regions.h"
#include "wording/exam_text.h"
#include "wording/official_text.h"
#include "words/line_merge.h"
#include "words/seal_text.h"
#include "words/word_records.h"
#include "words/word_selection.h"

namespace lumora::layout {
namespace {

bool belongs_to_table(const Page& page, const Table& table, const Line& line) {
    const Point center = polygon_center(line.polygon);
    const bool read_in_cell = line.kind == LineKind::CellPrint;
    return std::ranges::any_of(table.cells, [&](const TableCell& cell) {
        if (cell.row_idx >= table.rows || cell.col_idx >= table.cols) return false;
        return read_in_cell ? table::line_in_cell(page.index, table.id, cell, line)
                            : polygon_contains(cell.polygon, center);
    });
}

// Only weak readings that nobody corrected can be garble. A piece of the ring is read as one character well
// enough.
bool is_garble_under_seal(const Page& page, const Line& line, float page_width, float page_height) {
    const bool is_one = count_characters(trim(line.text)) == 1;
    if (line.status != TextStatus::Auto || !(line.score < (is_one ? 0.9f : 0.6f))) return false;
    const Point center = polygon_center(line.polygon);
    const bool on_seal = std::ranges::any_of(page.layout_regions, [&](const LayoutRegion& region) {
        return region.role == LayoutRole::Seal && polygon_contains(region.polygon, center);
    });
    const Box box = polygon_box(line.polygon);
    return on_seal && (is_one || is_seal_stamp_garble(line.text, box.x0, box.y0, page_width, page_height));
}

// Whether the page was read twice there, and `piece` is only the start of `whole`.
bool repeats_start(const Line& piece, const Line& whole) {
    constexpr float most = 0.65f;
    const Box a = polygon_box(piece.polygon), b = polygon_box(whole.polygon);
    if (shared_length(a.x0, a.x1, b.x0, b.x1) <= most * std::min(a.width(), b.width()) ||
        shared_length(a.y0, a.y1, b.y0, b.y1) <= most * std::min(a.height(), b.height()))
        return false;
    const std::string_view start = trim(piece.text), text = trim(whole.text);
    const auto question = wording::parse_question_prefix(start), other = wording::parse_question_prefix(text);
    return count_characters(start) < count_characters(text) / 2 &&
           question.has_value() == other.has_value() && (!question || question->number == other->number) &&
           to_utf32(to_lower(text)).starts_with(to_utf32(to_lower(start)).substr(0, 4));
}

// Bold and italic as marks of single words, so that they stay where they are in a longer line.
void mark_words(Line& line) {
    const bool bold = has_flag(line, flag::bold), italic = has_flag(line, flag::italic);
    if (!bold && !italic) return;
    std::vector<WordRecord> records = take_word_records(line);
    const auto words = split_words(line.text);
    records.resize(std::max(records.size(), words.size()));
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (bold) records[i].bold = std::string(words[i]);
        if (italic) records[i].italic = std::string(words[i]);
    }
    put_word_records(line, records);
    remove_flag(line, flag::bold);
    remove_flag(line, flag::italic);
}

// Joins neighbours in a row that stand closer than columns do, such as a label in bold and
// its text. The recognition leaves them apart, since they could be cells of a table.
void join_row_pieces(std::vector<Line>& lines) {
    constexpr float widest_gap = 0.7f, widest_blank = 1.1f;  // of the height; the blank of a justified line
    const auto joins = [](const Box& left, const Box& right, std::string_view text) {
        const float lower = std::min(left.height(), right.height());
        const float gap = right.x0 - left.x1;
        return gap >= -0.3f * lower && gap <= widest_blank * lower &&
               shared_length(left.y0, left.y1, right.y0, right.y1) >= 0.6f * lower &&
               (gap <= widest_gap * lower || wording::make_text_facts(text).begins_lower);
    };
    // Columns can stand as close, but then many lines begin where the right one does.
    const auto begins_column = [&](const Box& left, const Box& right) {
        constexpr std::ptrdiff_t fewest = 5;
        return left.width() > 5 * left.height() &&
               std::ranges::count_if(lines, [&](const Line& line) {
                   const float edge = polygon_box(line.polygon).x0;
                   return std::fabs(edge - right.x0) < 0.15f * right.height();
               }) >= fewest;
    };
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Box left = polygon_box(lines[i].polygon);
        const auto next = std::ranges::find_if(lines, [&](const Line& other) {
            const Box right = polygon_box(other.polygon);
            return &other != &lines[i] && joins(left, right, other.text) && !begins_column(left, right);
        });
        if (next == lines.end()) continue;
        const auto style = [](const Line& line) {
            return std::pair(has_flag(line, flag::bold), has_flag(line, flag::italic));
        };
        if (style(lines[i]) != style(*next)) {
            mark_words(lines[i]);
            mark_words(*next);
        }
        append_line(lines[i], std::move(*next));
        const auto at = static_cast<std::size_t>(next - lines.begin());
        lines.erase(next);
        i -= at < i ? 2 : 1;  // it may go on; the loop adds one
    }
}

// "Kính gửi: - Bộ Tài chính;" above "- Bộ Nội vụ;": the words and the first of several recipients, which
// stand below each other.
bool add_salutation_parts(const Line& line, std::span<const Line> lines, std::vector<Line>& result) {
    const std::size_t colon = line.text.find(':');
    if (colon == std::string::npos || !wording::opens_salutation(wording::make_text_facts(line.text)))
        return false;
    const std::size_t count = count_words(std::string_view(line.text).substr(0, colon + 1));
    const std::vector<WordSpan> words = collect_word_spans(line);
    if (words.size() <= count) return false;
    const auto recipient = words.begin() + static_cast<std::ptrdiff_t>(count);
    const Box box = polygon_box(line.polygon);
    const bool goes_on = std::ranges::any_of(lines, [&](const Line& other) {
        const Box below = polygon_box(other.polygon);
        return below.y0 > box.center().y && below.y0 < box.y1 + 1.5f * box.height() &&
               std::abs(below.x0 - recipient->x0) < 0.6f * box.height();
    });
    if (!goes_on) return false;
    result.push_back(piece_of(line, {words.begin(), recipient}));
    result.push_back(piece_of(line, {recipient, words.end()}));
    return true;
}

// Puts text level that still runs up or down a little, so that what was printed on one row shares its height.
void put_level(std::vector<Line>& lines, float page_width) {
    constexpr float least_slope = 0.005f;
    std::vector<float> slopes;  // of wide lines: those of short ones are uncertain
    for (const Line& line : lines) {
        const Point left = line.polygon[0], right = line.polygon[1];
        if (right.x - left.x > 0.3f * page_width) slopes.push_back((right.y - left.y) / (right.x - left.x));
    }
    const float slope = slopes.size() < 2 ? 0 : percentile(std::move(slopes), 0.5);
    if (std::fabs(slope) < least_slope) return;
    for (Line& line : lines)
        for (Point& corner : line.polygon) corner.y -= slope * (corner.x - page_width / 2);
}

// A dash at the edge of the sheet, where the print of another page or a seal comes through.
bool is_dirt_at_the_edge(const Line& line, float page_width) {
    constexpr float edge = 0.04f;
    const Box box = polygon_box(line.polygon);
    return line.status == TextStatus::Auto && count_letters_and_digits(line.text) == 0 &&
           (box.x1 < edge * page_width || box.x0 > (1 - edge) * page_width);
}

}  // namespace

float usual_line_height(std::span<const Line> lines) {
    return percentile_of(lines, 0.5, [](const Line& line) { return text_height(line.polygon); });
}

std::vector<Line> prepare_body_lines(const Page& page, float page_width, float page_height,
                                     std::span<const LayoutRegion* const> pictures,
                                     std::span<const Table* const> tables) {
    const float line_height = usual_line_height(page.lines);
    std::vector<const Line*> kept;
    for (const Line& line : page.lines) {
        const bool left_out =
            is_blank(line.text) || has_flag(line, flag::stamp) ||
            table::any_region_contains_center(pictures, line.polygon) ||
            std::ranges::any_of(tables, [&](const Table* t) { return belongs_to_table(page, *t, line); }) ||
            is_signature(line, page.lines, line_height) || is_dirt_at_the_edge(line, page_width) ||
            is_garble_under_seal(page, line, page_width, page_height);
        if (!left_out) kept.push_back(&line);
    }
    std::vector<Line> lines;
    for (const Line* line : kept)
        if (std::ranges::none_of(kept, [&](const Line* other) { return repeats_start(*line, *other); }))
            drop_initials(lines.emplace_back(*line));
    put_level(lines, page_width);
    join_row_pieces(lines);

    part_letterheads(lines, page_width, page_height);

    std::vector<Line> result;
    for (const Line& line : lines)
        if (!add_salutation_parts(line, lines, result)) result.push_back(line);
    return result;
}

}  // namespace lumora::layout
