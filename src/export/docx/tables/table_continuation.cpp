/*
 * Joins the halves of tables that a page break cut in two. table_continues_previous_page compares
 * the recognised tables on both sides of the break and answers with the number of head rows to
 * drop and whether a row was cut. append_continued_rows follows that answer on the written tables,
 * and join_row mends a cut row cell by cell. The mended row is marked as crossing pages, and
 * align_merged_cells looks for that mark, so it has to run after the rows are joined.
 */
#include "export/docx/tables/table_continuation.h"

#include <algorithm>

#include "base/text.h"
#include "export/docx/tables/column_widths.h"
#include "table/record/continuation.h"
#include "wording/number_text.h"
#include "wording/sentence.h"

namespace lumora::docx {
namespace {

using namespace document;

// Subtracts the smaller from the larger, since an unsigned a - b would wrap around when b is
// larger.
template <typename T>
T difference(T a, T b) {
    return a > b ? a - b : b - a;
}

bool begins_lower(std::string_view text) {
    std::size_t start = 0;
    text = trim(text);
    return !text.empty() && is_lowercase(next_character(text, start));
}

// Both tables are scaled to a width of 10000, so their sizes on the page drop out. A column may
// differ by 3.5% of the whole: 2500 matches 2850 but not 2851.
bool same_columns(const lumora::Table& a, const lumora::Table& b) {
    constexpr std::uint32_t whole = 10000, most_difference = 350;
    if (a.cols != b.cols) return false;
    const auto widths = compute_docx_column_widths(a, whole), others = compute_docx_column_widths(b, whole);
    return std::ranges::equal(widths, others, [&](std::uint32_t x, std::uint32_t y) {
        return difference(x, y) <= most_difference;
    });
}

// The first column is empty where the rows are numbered, or some text goes on in the middle of
// a sentence.
bool begins_inside_row(const lumora::Table& table, std::uint64_t row, bool numbered) {
    bool goes_on = numbered;
    for (const TableCell& cell : table.cells) {
        if (cell.row_idx != row) continue;
        // Text in the first column, or a first cell that spans several, means a new row, whatever
        // the other cells say. A row with no cell of its own in that column passes.
        if (cell.col_idx == 0 && (!is_blank(cell.text) || cell.col_span > 1)) return false;
        goes_on = goes_on || begins_lower(cell.text);
    }
    return goes_on;
}

std::string text_of(const Paragraph& paragraph) {
    std::string text;
    for (const Run& run : paragraph.runs)
        if (const auto* part = std::get_if<std::string>(&run.content)) text += *part;
    return text;
}

// A cell without text counts as finished, so nothing is taken to run on from it.
bool ends_sentence(const Cell& cell) {
    const std::string end = cell.paragraphs.empty() ? "" : text_of(cell.paragraphs.back());
    return is_blank(end) || wording::ends_sentence(end);
}

void append_text(Cell& cell, std::vector<Paragraph> rest) {
    std::erase_if(rest, [](const Paragraph& p) { return p.runs.empty() || is_blank(text_of(p)); });
    if (rest.empty()) return;
    auto next = rest.begin();
    if (cell.paragraphs.empty() || is_blank(text_of(cell.paragraphs.back()))) {
        cell.paragraphs.clear();
    } else if (!ends_sentence(cell) || begins_lower(text_of(*next))) {
        // The sentence goes on over the break, so the first paragraph left is joined to the last
        // one here with a space in its style. The others stay paragraphs of their own. There is a
        // last run to copy from, as the blank case was handled above.
        std::vector<Run>& runs = cell.paragraphs.back().runs;
        runs.push_back({runs.back().style, " "});
        std::ranges::move(next->runs, std::back_inserter(runs));
        ++next;
    }
    std::move(next, rest.end(), std::back_inserter(cell.paragraphs));
}

// Also false when the numbers of cells differ. Where it holds, one index means the same columns in
// both rows, which first_part and join_row rely on.
bool same_spans(const Row& a, const Row& b) {
    return std::ranges::equal(a.cells, b.cells, {}, &Cell::span, &Cell::span);
}

// The cell that shows the text of a merged one, of which a cell in the last row is a part.
Cell& first_part(Table& table, std::size_t index) {
    // Climbs from the last row while the cell only continues a merge. It stops at a row with other
    // spans, where the index would point to another column.
    auto row = table.rows.rbegin();
    while (row->cells[index].merge == Cell::Merge::Continue && row + 1 != table.rows.rend() &&
           same_spans(*row, row[1]))
        ++row;
    return row->cells[index];
}

// Puts the second half of a row back under its first one. A merged cell that begins in that
// half begins in the row below it instead, unless it goes on with a text from above.
void join_row(Table& table, Row half, Row* below) {
    Row& row = table.rows.back();
    for (std::size_t i = 0; i < row.cells.size(); ++i) {
        Cell &cell = row.cells[i], &rest = half.cells[i], &text = first_part(table, i);
        // Only a merge that has a row below with the same cells needs care. Without one, the text
        // is simply added like that of a plain cell.
        const bool merges = rest.merge == Cell::Merge::Restart && below && same_spans(half, *below);
        if (merges && !ends_sentence(text)) {
            append_text(text, std::move(rest.paragraphs));
            // The cells below continue a merge that began in the dropped half, so it has to begin
            // here now. A cell that already continues one from above stays as it is.
            if (cell.merge == Cell::Merge::None) cell.merge = Cell::Merge::Restart;
            cell.borders.bottom = rest.borders.bottom;
        } else if (merges) {
            // The text above is complete or blank, so the merged cell is a new one. Its start,
            // text and top border move down a row, since the half that held them disappears.
            Cell& first = below->cells[i];
            first.merge = Cell::Merge::Restart;
            first.paragraphs = std::move(rest.paragraphs);
            first.borders.top = rest.borders.top;
        } else {
            append_text(text, std::move(rest.paragraphs));
            cell.borders.bottom = rest.borders.bottom;
        }
    }
    row.can_split = !row.begins_page;  // as it did on paper
    row.crosses_pages = true;
}

}  // namespace

// Takes the first filled cell of the row and wants it to open with neither a small letter nor a
// digit. "Item" beside "Price" is a head, while "1. Item" or a lone title is not, and one grouped
// number in the row rules it out.
bool first_row_is_text_header(std::span<const TableCell> cells) {
    const auto has_letter = [](std::string_view text) { return count_letters(text) > 0; };
    const auto in_first_row = [](const TableCell& cell) { return cell.row_idx == 0 && !is_blank(cell.text); };
    const auto first = std::ranges::find_if(cells, in_first_row);
    if (first == cells.end() || !has_letter(first->text) || begins_lower(first->text)) return false;
    std::size_t start = 0;
    if (is_numeric(next_character(trim(first->text), start))) return false;
    const auto is_sum = [&](const TableCell& c) {
        return in_first_row(c) && wording::is_grouped_number(trim(c.text));
    };
    if (std::ranges::any_of(cells, is_sum)) return false;
    return std::any_of(first + 1, cells.end(),
                       [&](const TableCell& c) { return in_first_row(c) && has_letter(c.text); });
}

std::optional<TableContinuation> table_continues_previous_page(const PageEntry& previous,
                                                               const PageEntry& next) {
    if (!previous.same_paper(next) || previous.paper.image_page || next.paper.image_page || !next.continues)
        return std::nullopt;
    if (previous.blocks.empty() || next.blocks.empty()) return std::nullopt;
    const auto* above = std::get_if<layout::TableBlock>(&previous.blocks.back());
    const auto* below = std::get_if<layout::TableBlock>(&next.blocks.front());
    if (!above || !below) return std::nullopt;
    const lumora::Table &upper = *above->table, &lower = *below->table;
    // On pages 1000 pixels high, the upper table must reach down to 720 or further and the lower
    // one start at 250 or higher.
    const bool at_the_break =
        polygon_box(upper.polygon).y1 >= 0.72f * static_cast<float>(previous.page->height) &&
        below->top <= 0.25f * static_cast<float>(next.page->height);
    if (!at_the_break || upper.rows == 0 || lower.rows == 0) return std::nullopt;
    const auto is_borderless = [](const lumora::Table& table) {
        return table.source == TableSource::Unruled || table.frame == TableFrame::Borderless;
    };
    const auto is_box = [](const lumora::Table& table) { return table.frame == TableFrame::Box; };
    if (is_box(upper) || is_box(lower) || is_borderless(upper) != is_borderless(lower)) return std::nullopt;
    // The widths may differ by a twentieth of the text width, 450 where that is 9000.
    if (difference(above->width_twips, below->width_twips) > previous.text_width() / 20 ||
        !same_columns(upper, lower))
        return std::nullopt;

    TableContinuation how;
    if (first_row_is_text_header(lower.cells)) {
        // A head on the next page must repeat the one above cell for cell, with rows left under it
        // in both tables. Any other head starts a new table.
        const std::uint64_t head = above->header_rows;
        if (head != below->header_rows || head >= upper.rows || head >= lower.rows ||
            table::collect_header_cells(upper.cells, head) != table::collect_header_cells(lower.cells, head))
            return std::nullopt;
        how.repeated_rows = head;
    }
    // Numbered rows must count on: 8 may follow 7, but 9 may not. Where either number is missing,
    // this test is skipped. Both row indexes exist, as empty tables and heads that fill a table
    // were turned away above.
    const auto last_number = table::parse_first_column_number(upper.cells, upper.rows - 1);
    const auto next_number = table::parse_first_column_number(lower.cells, how.repeated_rows);
    if (last_number && next_number && *next_number != *last_number + 1) return std::nullopt;
    how.splits_row = begins_inside_row(lower, how.repeated_rows, last_number.has_value());
    return how;
}

void append_continued_rows(Table& table, Table continued, const TableContinuation& how) {
    auto next = continued.rows.begin() +
                static_cast<std::ptrdiff_t>(std::min<std::size_t>(how.repeated_rows, continued.rows.size()));
    // A cut row is joined only if its halves have the same cells. Otherwise the second half
    // becomes a row of its own at the top of the page.
    if (how.splits_row && next != continued.rows.end() && same_spans(table.rows.back(), *next)) {
        // join_row may write into this row, so it must happen before the remaining rows are moved
        // to the table below.
        Row* below = next + 1 == continued.rows.end() ? nullptr : &next[1];
        join_row(table, std::move(*next), below);
        ++next;
    } else if (next != continued.rows.end()) {
        next->begins_page = true;
        next->can_split = false;
    }
    std::move(next, continued.rows.end(), std::back_inserter(table.rows));
}

void align_merged_cells(Table& table) {
    for (std::size_t r = 0; r < table.rows.size(); ++r)
        for (std::size_t i = 0; i < table.rows[r].cells.size(); ++i) {
            if (table.rows[r].cells[i].merge != Cell::Merge::Restart) continue;
            std::size_t end = r + 1;
            // Finds the rows that the merged cell covers. If any of them crosses pages, centring
            // is switched off in all its parts, not just in the one with the text.
            while (end < table.rows.size() && same_spans(table.rows[r], table.rows[end]) &&
                   table.rows[end].cells[i].merge == Cell::Merge::Continue)
                ++end;
            const std::span rows = std::span(table.rows).subspan(r, end - r);
            if (std::ranges::none_of(rows, &Row::crosses_pages)) continue;
            for (Row& row : rows) row.cells[i].center_vertically = false;
        }
}

}  // namespace lumora::docx
