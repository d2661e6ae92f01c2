#include "table/cells/matcher.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "base/text.h"
#include "table/cells/cell_lines.h"
#include "wording/statement_text.h"
#include "words/line_merge.h"
#include "words/word_records.h"
#include "words/word_selection.h"

namespace lumora::table {
namespace {

// The cell that holds the middle of a box, or else the one with the largest share of it, of at least
// `least_share`; of equal ones the last.
std::optional<std::size_t> find_cell(std::span<const TableCell> cells, const Box& box, float least_share) {
    const float area = std::max(box.width(), 1.0f) * std::max(box.height(), 1.0f);
    std::optional<std::size_t> best;
    for (std::size_t i = 0; i < cells.size(); ++i) {
        if (polygon_contains(cells[i].polygon, box.center())) return i;
        const float share = shared_area(box, polygon_box(cells[i].polygon)) / area;
        if (share < least_share) continue;
        best = i;
        least_share = share;
    }
    return best;
}

// Whether all blanks of a row are alike, as in justified text, and none is as wide as between columns.
bool has_even_blanks(std::span<const Line> row) {
    constexpr float alike = 1.7f, widest = 3;  // times the narrowest; in heights of the row
    std::vector<Box> words;
    for (const Line& line : row)
        for (const WordSpan& word : collect_word_spans(line)) words.push_back(word.box());
    std::vector<float> blanks;
    for (std::size_t i = 1; i < words.size(); ++i) blanks.push_back(words[i].x0 - words[i - 1].x1);
    if (blanks.empty()) return false;
    const auto [least, most] = std::ranges::minmax(blanks);
    return most < alike * least && most < widest * words.front().height();
}

}  // namespace

bool has_text(const Table& table) {
    return !std::ranges::all_of(table.cells, [](const TableCell& cell) { return is_blank(cell.text); });
}

std::vector<std::vector<Line>> distribute_lines(std::span<const TableCell> cells,
                                                std::span<const Line> lines) {
    constexpr float least_of_word = 0.35f, least_of_line = 0.5f;
    std::vector<std::vector<Line>> received(cells.size());
    for (const Line& line : lines) {
        std::map<std::size_t, std::vector<WordSpan>> pieces;  // by cell
        if (line.status != TextStatus::Edited && !has_flag(line, flag::word_spans_stale))
            for (WordSpan& word : collect_word_spans(line))
                if (const auto cell = find_cell(cells, word.box(), least_of_word))
                    pieces[*cell].push_back(std::move(word));
        if (pieces.size() > 1)
            for (auto& [cell, words] : pieces) received[cell].push_back(piece_of(line, std::move(words)));
        else if (const auto cell = find_cell(cells, polygon_box(line.polygon), least_of_line))
            received[*cell].push_back(line);
    }
    for (std::vector<Line>& own : received) sort_lines_into_rows(own, estimate_row_tolerance(own));
    return received;
}

void match_lines_to_table_cells(Table& table, std::span<const Line> lines) {
    const std::vector<std::vector<Line>> received = distribute_lines(table.cells, lines);
    for (std::size_t i = 0; i < received.size(); ++i) {
        const std::vector<Line>& own = received[i];
        if (own.empty()) continue;
        std::vector<float> scores;
        for (const Line& line : own) scores.push_back(line.score);
        TableCell& cell = table.cells[i];
        cell.text = cell.auto_text = join_cell_lines(own);
        cell.score = lowest_score(scores);
    }
}

void fill_blank_cells(Table& table, std::span<const Line> lines) {
    Table filled = table;
    match_lines_to_table_cells(filled, lines);
    // A line over two cells may stand whole in one of them: no word is to be in both.
    for (std::size_t i = 1; i < table.cells.size(); ++i) {
        TableCell &left = table.cells[i - 1], &right = table.cells[i];
        const std::string both = filled.cells[i - 1].text + ' ' + filled.cells[i].text;
        if (is_blank(left.text) && right.text == both) right = filled.cells[i];
        if (is_blank(right.text) && left.text == both) left = filled.cells[i - 1];
    }
    for (std::size_t i = 0; i < table.cells.size(); ++i)
        if (is_blank(table.cells[i].text)) table.cells[i] = filled.cells[i];
}

std::vector<Line> make_cell_lines(std::uint64_t page_index, const Table& table, std::span<const Line> lines) {
    std::vector<Line> result;
    std::vector<std::vector<Line>> received = distribute_lines(table.cells, lines);
    for (std::size_t i = 0; i < received.size(); ++i) {
        const float tolerance = estimate_row_tolerance(received[i]);
        std::size_t n = 0;
        for (std::vector<Line>& row : group_lines_into_rows(std::move(received[i]), tolerance)) {
            // Wide blanks parted it when nothing yet showed that it stands in one cell.
            for (const bool whole = has_even_blanks(row); whole && row.size() > 1; row.erase(row.begin() + 1))
                append_line(row[0], std::move(row[1]));
            for (Line& line : row) {
                line.id =
                    fmt::format("{}l{}", cell_line_prefix(page_index, table.id, table.cells[i].id), n++);
                line.kind = LineKind::CellPrint;
                result.push_back(std::move(line));
            }
        }
    }
    return result;
}

void clear_joined_cells(Table& table, std::span<const Line> lines) {
    constexpr float least_share = 0.3f;
    const auto cells_under = [&](const Box& box) {
        const float letter = std::min(box.width(), 1.5f * box.height());
        std::vector<TableCell*> cells;
        for (TableCell& cell : table.cells) {
            const Box own = polygon_box(cell.polygon);
            if (shared_length(box.x0, box.x1, own.x0, own.x1) > least_share * letter &&
                shared_length(box.y0, box.y1, own.y0, own.y1) > least_share * box.height())
                cells.push_back(&cell);
        }
        return cells;
    };
    for (const Line& line : lines) {
        const std::vector<WordSpan> words = collect_word_spans(line);
        if (std::ranges::any_of(words,
                                [&](const WordSpan& word) { return cells_under(word.box()).size() > 1; }))
            for (TableCell* cell : cells_under(polygon_box(line.polygon))) cell->text = cell->auto_text = "";
    }
}

void drop_rests_of_rules(std::vector<Line>& lines, std::span<const Table> tables) {
    constexpr std::ptrdiff_t fewest_dots = 5;
    constexpr float reach = 12, beside = 6;
    const auto is_dots = [](std::string_view word) { return word.find_first_not_of("._") == word.npos; };
    std::erase_if(lines, [&](const Line& line) {
        const auto words = split_words(line.text);
        const Box own = polygon_box(line.polygon);
        const bool dots =
            std::ranges::count(line.text, '.') + 2 * std::ranges::count(line.text, '_') >= fewest_dots;
        const bool level = !words.empty() && std::ranges::all_of(words, [&](std::string_view word) {
            return (dots && is_dots(word)) || wording::is_dash(word);
        });
        const bool upright = count_characters(line.text) == 1 && 3 * own.width() < own.height();
        if (!level && !upright) return false;
        const Point center = own.center();
        return std::ranges::any_of(tables, [&](const Table& table) {
            return std::ranges::any_of(table.cells, [&](const TableCell& cell) {
                const Box box = polygon_box(cell.polygon);
                // A dash in the middle of a low cell says "none".
                const float near = dots ? reach : std::min(reach, box.height() / 4);
                const auto lies_at = [](float place, float side, float most) {
                    return std::abs(place - side) <= most;
                };
                return (level && center.x >= box.x0 && center.x <= box.x1 &&
                        (lies_at(center.y, box.y0, near) || lies_at(center.y, box.y1, near))) ||
                       (upright && center.y >= box.y0 && center.y <= box.y1 &&
                        (lies_at(center.x, box.x0, beside) || lies_at(center.x, box.x1, beside)));
            });
        });
    });
}

void drop_lines_in_filled_cells(std::vector<Line>& lines, std::span<const Table> tables) {
    std::vector<Line> kept;
    for (Line& line : lines) {
        std::vector<WordSpan> words = collect_word_spans(line);  // that no cell received
        bool taken = false;
        for (const Table& table : tables) {
            const auto received = distribute_lines(table.cells, {&line, 1});
            for (std::size_t i = 0; i < received.size(); ++i) {
                if (received[i].empty()) continue;
                taken |= !is_blank(table.cells[i].text);
                for (const WordSpan& word : collect_word_spans(received[i].front()))
                    std::erase_if(words,
                                  [&](const WordSpan& w) { return w.x0 == word.x0 && w.y0 == word.y0; });
                if (received[i].front().text == line.text) words.clear();
            }
        }
        if (!taken)
            kept.push_back(std::move(line));
        else if (!words.empty())
            kept.push_back(piece_of(line, std::move(words)));
    }
    lines = std::move(kept);
}

}  // namespace lumora::table
