/*
 * Turns rows of tokens and a set of column bounds into a grid of cells, and that grid into the
 * cells of a table. Each row is first spread over the columns, where a text may be split, or may
 * take in empty columns beside it. The header rows are then joined downwards, which can leave rows
 * without a cell of their own, and these are dropped. Through all steps a place covered by a
 * neighbour holds no cell, while a blank place holds a cell with empty text. The bounds stay one
 * longer than the rows and columns, because the box of a cell is read from them last.
 */
#include "table/unruled/borderless_grid.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <ranges>

#include "base/rows.h"
#include "base/text.h"
#include "table/text_rows/row_parting.h"
#include "wording/exam_text.h"
#include "wording/folding.h"
#include "wording/number_text.h"
#include "wording/statement_text.h"

namespace lumora::table {
namespace {

// Gives one bound more than there are rows: the top of the block, a line between each two rows,
// and the bottom. The block and its rows must not be empty, and `rules` must rise, since they are
// searched by halves.
std::vector<float> find_row_bounds(std::span<const TokenRow> block, std::span<const float> rules,
                                   float page_height) {
    const auto mean_center = [](const TokenRow& row) {
        float sum = 0;
        for (const Token& token : row) sum += token.center_y;
        return sum / static_cast<float>(row.size());
    };
    std::vector<float> bounds = {std::max(0.0f, row_box(block.front()).y0 - 6)};
    for (std::size_t r = 1; r < block.size(); ++r) {
        const float above = row_box(block[r - 1]).y1;
        const float below = row_box(block[r]).y0;
        // One tall token can stretch the box of a row far into the next. When the boxes overlap by
        // more than 14, the centres of the tokens tell the rows apart better than the edges do.
        const float middle = above - below > 14 ? (mean_center(block[r - 1]) + mean_center(block[r])) / 2
                                                : (above + below) / 2;
        const auto rule = std::ranges::lower_bound(rules, above);
        const bool is_ruled = rule != rules.end() && *rule < below;
        // A rule between the two rows wins over the computed middle. The minimum step of 8 keeps
        // the bounds rising where rows overlap: after a bound at 100, a middle of 103 becomes 108.
        bounds.push_back(std::max(is_ruled ? *rule : middle, bounds.back() + 8));
    }
    bounds.push_back(std::min(page_height, std::max(row_box(block.back()).y1 + 6, bounds.back() + 8)));
    return bounds;
}

// A text, or the part of one, that stands in a column.
struct Piece {
    std::string text;
    float x0 = 0;
    float y0 = 0;
    float score = 0;
};

struct Slot {
    std::vector<Piece> pieces;
    // Without an extent, build_row leaves the text in its one column.
    std::optional<Box> extent;  // of the texts that stand here whole; amounts stay in their column
};

// What may stand beside a label in the same line of text: a code, a reference, an amount.
bool is_code_or_amount(std::string_view text) {
    // A grouped number passes at once. Other texts need a digit, fewer than three words and plain
    // ASCII: "V.01" passes, but "Năm 2024" fails at its accented letter.
    if (wording::is_grouped_number(text)) return true;
    const bool plain = std::ranges::all_of(text, [](char c) {
        return is_ascii_digit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
               std::string_view(",-./() ").contains(c);
    });
    return plain && count_words(text) < 3 && std::ranges::any_of(text, is_ascii_digit);
}

std::string join_words(std::span<const PlacedWord> words) {
    std::vector<std::string_view> texts;
    for (const PlacedWord& word : words) texts.push_back(word.text);
    return join(texts, " ");
}

// The column of a code that was read as one line with the label beside it: the word stands in the
// middle of that column.
std::optional<std::size_t> find_code_column(const PlacedWord& word, const ColumnGrid& columns, float height) {
    constexpr std::size_t most_digits = 3;
    const float center = (word.x0 + word.x1) / 2;
    const std::size_t column = columns.column_at(center);
    // The limit counts bytes, so "100" may be a code here and "1234" may not. With a height of 20,
    // the centre of the word may lie at most 10 from that of the column.
    const bool code = word.text.size() <= most_digits && wording::is_code_or_note_reference(word.text);
    if (!code || std::abs(center - columns.centers[column]) > height / 2) return std::nullopt;
    return column;
}

// Parts a label from the code before or behind it.
std::map<std::size_t, std::string> split_off_code(std::span<const PlacedWord> words,
                                                  const ColumnGrid& columns, float height) {
    if (words.size() < 2) return {};
    // The code must lie in a column strictly right of where the label begins. With the same column
    // for both, the map would keep only one of the two texts.
    const std::size_t first = columns.column_at(words.front().x0);
    if (const auto code = find_code_column(words.back(), columns, height); code && *code > first)
        return {{first, join_words(words.first(words.size() - 1))}, {*code, std::string(words.back().text)}};
    // Here the label follows the code, so its column is taken from the middle of its first word,
    // and the code must lie strictly left of it.
    const std::size_t next = columns.column_at((words[1].x0 + words[1].x1) / 2);
    if (const auto code = find_code_column(words.front(), columns, height); code && *code < next)
        return {{*code, std::string(words.front().text)}, {next, join_words(words.subspan(1))}};
    return {};
}

using Parts = std::map<std::size_t, std::string>;  // by column

// Whether the words in each column are a heading of their own: it begins with a capital, and the blanks
// between them are wider than those within.
bool are_headings(const std::vector<PlacedWord>& words,
                  const std::map<std::size_t, std::vector<PlacedWord>>& by_column) {
    float within = 0, between = std::numeric_limits<float>::max();
    for (std::size_t w = 1; w < words.size(); ++w) {
        // The words in `by_column` are copies of those in `words`, so comparing the positions for
        // equality finds the first word of each column.
        const bool opens = std::ranges::any_of(
            by_column, [&](const auto& part) { return part.second.front().x0 == words[w].x0; });
        const float blank = words[w].x0 - words[w - 1].x1;
        if (opens)
            between = std::min(between, blank);
        else
            within = std::max(within, blank);
    }
    // With blanks of 6 inside the headings, those between them must exceed 6.3. When each heading
    // is a single word, `within` stays 0 and any positive blank will do.
    return between > 1.05f * within && std::ranges::all_of(by_column, [](const auto& part) {
               std::size_t position = 0;
               return is_uppercase(next_character(part.second.front().text, position));
           });
}

// The words of a text by column, when they belong to several. Headings may end with a figure: "Năm 2024".
Parts split_over_columns(const Token& token, const ColumnGrid& columns, bool is_heading) {
    const std::vector<PlacedWord> words = place_words(token);
    std::map<std::size_t, std::vector<PlacedWord>> by_column;
    for (const PlacedWord& word : words)
        by_column[columns.column_at((word.x0 + word.x1) / 2)].push_back(word);
    Parts parts;
    for (const auto& [column, own] : by_column) parts[column] = join_words(own);
    // In a heading row a figure does not part a text by itself, or the year would be torn from its
    // heading. Only the heading of a code column still does.
    const auto stands_alone = [&](const auto& part) {
        return (!is_heading && is_code_or_amount(part.second)) ||
               wording::is_code_heading(wording::folded(part.second));
    };
    // The leftmost part is the label and is not tested; all parts behind it must stand alone. An
    // empty result, here and below, tells place_tokens to keep the text whole.
    if (parts.size() >= 2 && std::all_of(std::next(parts.begin()), parts.end(), stands_alone)) return parts;
    if (is_heading) return parts.size() > 1 && are_headings(words, by_column) ? parts : Parts{};
    // A long label may run over several columns before its code, so that the middle parts fail the
    // test above. Only the outermost words are looked at now, and the rest stays one label.
    return split_off_code(words, columns, token.box.height());
}

std::vector<Slot> place_tokens(const TokenRow& row, const ColumnGrid& columns) {
    std::vector<Slot> slots(columns.count());
    // One figure anywhere makes the whole row a body row, and its texts are then split by the
    // rules for labels and codes.
    const bool is_heading =
        std::ranges::none_of(row, [](const Token& token) { return is_figure(token.text); });
    for (const Token& token : row) {
        const auto parts = split_over_columns(token, columns, is_heading);
        // Each part keeps the corner and the score of the whole text, which serve to order and
        // weigh the pieces of a cell. Parts set no extent, so a split text does not widen its
        // cell.
        for (const auto& [column, text] : parts)
            slots[column].pieces.push_back({text, token.box.x0, token.box.y0, token.score});
        if (!parts.empty()) continue;
        Slot& slot = slots[columns.column_at(token.box.center().x)];
        slot.pieces.push_back({token.text, token.box.x0, token.box.y0, token.score});
        // A wide amount may cross the bound of its column without belonging to the next one, so it
        // must not take in an empty neighbour.
        if (!wording::has_amount(token.text))
            slot.extent = slot.extent ? united(*slot.extent, token.box) : token.box;
    }
    return slots;
}

// Line by line, each from left to right.
GridCell join_pieces(std::vector<Piece> pieces) {
    if (pieces.empty()) return {};
    // Taken before the pieces are moved away below; it makes the score of the cell the mean over
    // its pieces.
    const auto count = static_cast<float>(pieces.size());
    const auto joins = [](const std::vector<Piece>& line, const Piece& piece) {
        // Measured from the first piece of the line, not from the last: with tops at 100, 108 and
        // 113, the third starts a new line.
        return piece.y0 - line.front().y0 <= 12;
    };
    GridCell cell{.score = 0};
    for (const auto& line : group_into_rows(std::move(pieces), &Piece::y0, &Piece::x0, joins))
        for (const Piece& piece : line) {
            if (!cell.text.empty()) cell.text += ' ';
            cell.text += piece.text;
            cell.score += piece.score / count;
        }
    return cell;
}

// The columns that a text stands above, by the next row with a text in its column.
ColumnSpan find_headed(const Box& heading, std::size_t column, std::span<const TokenRow> below,
                       const ColumnGrid& columns) {
    const auto is_in_column = [&](const Token& token) {
        return columns.column_at(token.box.center().x) == column;
    };
    // Rows with nothing in this column are passed over. If no row below has a text there, the
    // heading keeps its own column only.
    const auto next = std::ranges::find_if(
        below, [&](const TokenRow& row) { return std::ranges::any_of(row, is_in_column); });
    return next == below.end() ? ColumnSpan{column, column + 1} : columns.headed_by(heading, *next);
}

// Text that reaches into empty columns beside its own takes them in, and so does the heading of several.
GridRow build_row(const TokenRow& tokens, std::span<const TokenRow> below, const ColumnGrid& columns) {
    constexpr float reach = 8;
    std::vector<Slot> slots = place_tokens(tokens, columns);
    std::vector<std::size_t> spans(slots.size(), 1);  // 0: taken in by a neighbour
    const auto is_free = [&](std::size_t c) { return spans[c] == 1 && slots[c].pieces.empty(); };
    for (std::size_t c = 0; c < slots.size(); ++c) {
        const auto extent = slots[c].extent;
        if (!extent) continue;
        // `free` is how far the text could grow, up to the next column that has a text or is
        // already taken in. `covered` is what it really takes and grows only within `free`.
        ColumnSpan covered{c, c + 1}, free{c, c + 1};
        while (free.first > 0 && is_free(free.first - 1)) --free.first;
        while (free.end < slots.size() && is_free(free.end)) ++free.end;
        // A text must pass the bound by more than 8 to count as reaching over: with a bound at
        // 200, a left edge at 191 does and one at 193 does not.
        while (covered.first > free.first && extent->x0 < columns.bounds[covered.first] - reach)
            --covered.first;
        while (covered.end < free.end && extent->x1 > columns.bounds[covered.end] + reach) ++covered.end;
        // A short heading centred over several columns reaches into none of them, so the row below
        // decides. Its answer is taken only if all those columns are free here.
        if (covered.size() == 1) {
            const ColumnSpan headed = find_headed(*extent, c, below, columns);
            if (headed.first >= free.first && headed.end <= free.end) covered = headed;
        }
        // A cell is stored in its leftmost column. The other covered slots are empty, so the swap
        // loses nothing. A text in column 2 that covers 1 to 3 moves to column 1 with a span of 3,
        // and columns 2 and 3 get 0.
        std::swap(slots[covered.first], slots[c]);
        std::fill_n(spans.begin() + static_cast<std::ptrdiff_t>(covered.first), covered.size(), 0);
        spans[covered.first] = covered.size();
    }
    GridRow row(slots.size());
    for (std::size_t c = 0; c < slots.size(); ++c) {
        if (spans[c] == 0) continue;
        row[c] = join_pieces(std::move(slots[c].pieces));
        row[c]->col_span = spans[c];
    }
    return row;
}

std::size_t count_texts(const GridRow& row) {
    return static_cast<std::size_t>(
        std::ranges::count_if(row, [](const auto& cell) { return cell && !cell->text.empty(); }));
}

// A mark, a count or a factor: "7,5", "369". A year may head a column.
bool is_short_figure(std::string_view text) {
    // The last character must be a digit too, so a row number such as "1." is no figure, while "1"
    // is.
    if (text.empty() || text.size() > 6 || text.find_first_not_of("0123456789.,") != text.npos) return false;
    const bool year = text.size() == 4 && (text.starts_with("19") || text.starts_with("20"));
    return !year && is_ascii_digit(text.front()) && is_ascii_digit(text.back());
}

// "A. TÀI SẢN NGẮN HẠN", "I. Tiền": the title of a section, which may stand behind a column of codes.
bool is_section_title(std::string_view text) {
    return wording::is_numbered_heading(text) || wording::parse_mcq_option_letter(text);
}

// The only text of the row, as a label of the body.
bool holds_lone_label(const GridRow& row) {
    // With an empty first column the second one is read, so the row needs at least two columns.
    if (count_texts(row) != 1) return false;
    return (row[0] && !row[0]->text.empty()) || (row[1] && is_section_title(row[1]->text));
}

// A value in the row: an amount, a nil, a line code or a note reference.
bool row_has_value(const GridRow& row) {
    for (std::size_t c = 0; c < row.size(); ++c) {
        if (!row[c]) continue;
        const std::string_view text = row[c]->text;
        // In the first column a dash or "(*)" is not taken for a value, as it may belong to a
        // label.
        if (wording::has_amount(text) || (c > 0 && (wording::is_dash(text) || text == "(*)"))) return true;
        // Short codes count only in the two columns after the first; further right they say
        // nothing about the row.
        if ((c == 1 || c == 2) && wording::is_code_or_note_reference(text)) return true;
    }
    return false;
}

// Whether the row ends the header.
bool opens_body(const GridRow& row, bool lone_label_counts) {
    for (std::size_t c = 0; c < row.size(); ++c) {
        const std::string_view text = row[c] ? std::string_view(row[c]->text) : "";
        // These count in the header search only. A row that numbers the columns "1", "2", "3"
        // therefore ends the header.
        if (wording::is_dash(text) || is_short_figure(text) || (c > 0 && wording::is_duration(text)))
            return true;
    }
    return row_has_value(row) || (lone_label_counts && holds_lone_label(row));
}

// Each column has its own heading here: what goes on with it stands in some columns only.
bool is_whole_heading(const GridRow& row) {
    return std::ranges::all_of(
        row, [](const auto& cell) { return cell && !cell->text.empty() && cell->col_span == 1; });
}

// Below such a heading; the first column may hold pictures.
bool fills_columns(const GridRow& row) {
    constexpr std::size_t fewest_columns = 4;
    if (row[0] && !row[0]->text.empty()) return true;
    // A lowercase letter or a bracket at the start suggests that the text goes on with the heading
    // above, so such a row is not yet the body.
    return row.size() >= fewest_columns &&
           std::ranges::all_of(row | std::views::drop(1), [](const auto& cell) {
               return cell && !cell->text.empty() && !wording::starts_with_lowercase(cell->text) &&
                      !cell->text.starts_with('(');
           });
}

// Joins the headings of one column on the rows `first` to `end` - 1.
void join_heading(Grid& grid, std::size_t column, std::size_t first, std::size_t end) {
    GridCell joined{.score = 0, .row_span = end - first};
    std::size_t texts = 0;
    for (std::size_t r = first; r < end; ++r) {
        // Each row in the range must hold a cell in this column; join_stacked_headings checks that
        // before it calls.
        const GridCell& cell = *grid.rows[r][column];
        if (cell.text.empty()) continue;
        if (texts++ > 0) joined.text += ' ';
        joined.text += cell.text;
        joined.score += cell.score;
    }
    // The mean leaves out blank cells. A run of blanks only has nothing to divide by and gets a
    // fixed score.
    joined.score = texts == 0 ? 0.95f : joined.score / static_cast<float>(texts);
    // All cells are cleared before the joined one is stored, so the rows that its span covers hold
    // none in this column.
    for (std::size_t r = first; r < end; ++r) grid.rows[r][column].reset();
    grid.rows[first][column] = std::move(joined);
}

// Cuts the column into runs of cells one column wide and joins each run. Blank cells join the run
// they stand in, and a cell that spans several columns ends it and stays as it is.
void join_stacked_headings(Grid& grid, std::size_t column, std::size_t first, std::size_t end) {
    const auto is_single = [&](std::size_t r) {
        const auto& cell = grid.rows[r][column];
        return cell && cell->col_span == 1;
    };
    for (std::size_t start = first; start < end;) {
        std::size_t next = start + 1;
        if (is_single(start)) {
            std::string_view above = grid.rows[start][column]->text;  // the last text so far
            // A unit below a heading, a bracketed text below a unit, and any text below a date
            // begin a new run, so they keep a cell of their own. `above` points into the grid,
            // which is why nothing is joined until the run is complete.
            for (; next < end && is_single(next); ++next) {
                const std::string_view text = grid.rows[next][column]->text;
                const bool unit_in_brackets =
                    wording::is_unit_label(above) && text.starts_with('(') && text.ends_with(')');
                if ((wording::is_unit_label(text) && !above.empty()) || unit_in_brackets ||
                    (wording::has_date_token(above) && !text.empty()))
                    break;
                if (!text.empty()) above = text;
            }
            if (next - start > 1) join_heading(grid, column, start, next);
        }
        start = next;
    }
}

}  // namespace

// Each row is built with the rows below it at hand, since a heading may need them to find its
// columns. All cells are one row high at this point; merge_header_rows makes them taller.
Grid build_grid(std::span<const TokenRow> block, const ColumnGrid& columns, std::span<const float> rules,
                float page_height) {
    Grid grid{.column_bounds = columns.bounds, .row_bounds = find_row_bounds(block, rules, page_height)};
    for (std::size_t r = 0; r < block.size(); ++r)
        grid.rows.push_back(build_row(block[r], block.subspan(r + 1), columns));
    return grid;
}

// Returns the index of the first body row, or 0 without a header. A section title above the header
// is included in that number but is not joined with the headings.
std::size_t merge_header_rows(Grid& grid) {
    constexpr std::size_t max_header_rows = 6;
    const auto& rows = grid.rows;
    // A section title may stand above the header.
    const bool titled = rows.size() >= 2 && count_texts(rows[0]) == 1 && rows[0][0] &&
                        wording::is_numbered_heading(rows[0][0]->text) && count_texts(rows[1]) >= 2 &&
                        !opens_body(rows[1], false);
    const std::size_t first = titled ? 1 : 0;
    const std::size_t limit = std::min(first + max_header_rows, rows.size());
    std::size_t end = first;
    // A lone label ends the header only once a wider row has been seen, as it may itself be the
    // first heading. For a lone label, a row of two headings and another lone label, the result is
    // 2.
    for (bool wide = false; end < limit && !opens_body(rows[end], wide); ++end) {
        // Once every column has its heading, a row that fills the columns again is data, even if
        // it holds no figure.
        if (end > first && is_whole_heading(rows[end - 1]) && fills_columns(rows[end])) break;
        const std::size_t texts = count_texts(rows[end]);
        wide |= texts >= 2 || (texts == 1 && !(rows[end][0] && !rows[end][0]->text.empty()));
    }
    if (end == first) return 0;
    for (std::size_t c = 0; c < grid.column_count(); ++c) join_stacked_headings(grid, c, first, end);
    return end;
}

// Removes rows whose places are all covered by cells from above. Row indices shift with it, so a
// count from merge_header_rows refers to the rows before this call.
void drop_covered_rows(Grid& grid) {
    // Going from the bottom up, an erased row does not move those still to be visited. The first
    // row is left out, as nothing above can cover it.
    for (std::size_t row = grid.rows.size(); row-- > 1;) {
        if (std::ranges::any_of(grid.rows[row], &std::optional<GridCell>::has_value)) continue;
        for (std::size_t above = 0; above < row; ++above)
            for (auto& cell : grid.rows[above])
                if (cell && above + cell->row_span > row) --cell->row_span;
        grid.rows.erase(grid.rows.begin() + static_cast<std::ptrdiff_t>(row));
        // Removing the upper bound of the row gives its height to the row above. A cell over three
        // rows with bounds 0, 20, 40, 60 that loses the last row spans two with bounds 0, 20, 60,
        // and its box is unchanged.
        grid.row_bounds.erase(grid.row_bounds.begin() + static_cast<std::ptrdiff_t>(row));
    }
}

// Ids and indices follow the place in the grid, so covered places leave gaps in the numbering.
// Rows must be dropped before this, or the ids would refer to places that no longer exist.
std::vector<TableCell> build_table_cells(const Grid& grid, std::string_view table_id) {
    std::vector<TableCell> cells;
    for (std::size_t r = 0; r < grid.rows.size(); ++r)
        for (std::size_t c = 0; c < grid.rows[r].size(); ++c) {
            const auto& cell = grid.rows[r][c];
            if (!cell) continue;
            // The far edges are the bounds just behind the span: a cell in column 1 with a span of
            // 2 reaches from bound 1 to bound 3. A span past the last column or row would read
            // outside the bounds.
            const Box box{grid.column_bounds[c], grid.row_bounds[r], grid.column_bounds[c + cell->col_span],
                          grid.row_bounds[r + cell->row_span]};
            cells.push_back({.id = fmt::format("{}-r{}c{}", table_id, r, c),
                             .row_idx = r,
                             .col_idx = c,
                             .row_span = cell->row_span,
                             .col_span = cell->col_span,
                             .polygon = box_polygon(box),
                             .text = cell->text,
                             .auto_text = cell->text,
                             .score = cell->score});
        }
    return cells;
}

}  // namespace lumora::table
