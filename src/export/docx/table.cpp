/*
 * Turns a table of the page into a docx table. The builder first settles the frame, the rows, the
 * column widths and the owner of each grid place, in that order, as each step builds on the ones
 * before; only then does it write row by row. Borders and shading come from the picture of the
 * table if there is one, else from the kind of frame, and the user's own rules are applied last.
 * The free functions share the width computation and the header test with the builder, and use
 * them to tell whether a table goes on from one page to the next.
 */
#include "export/docx/table.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "export/docx/paragraph.h"
#include "export/docx/stacked_rows.h"
#include "export/docx/user_rules.h"
#include "table/continuation.h"
#include "table/frame_style.h"
#include "table/cell_lines.h"
#include "table/pixel_style.h"

namespace lumora::docx {
namespace {

using table::EdgeRuleStyle;
using table::FrameStyle;

// A span of 0 counts as 1, here and for columns, so that each cell covers at least its own place.
std::uint64_t rows_of(const TableCell& cell) {
    return std::max<std::uint64_t>(cell.row_span, 1);
}
std::uint64_t columns_of(const TableCell& cell) {
    return std::max<std::uint64_t>(cell.col_span, 1);
}

Border printed_border(EdgeRuleStyle style) {
    switch (style) {
        case EdgeRuleStyle::Thin:
            return {"single", 4, "000000"};
        case EdgeRuleStyle::Thick:
            return {"single", 8, "000000"};
        case EdgeRuleStyle::Dashed:
            return {"dashed", 4, "000000"};
        case EdgeRuleStyle::Dotted:
            return {"dotted", 4, "000000"};
        case EdgeRuleStyle::None:
            break;
    }
    // No rule gives an empty border, which is also what the inner edges of a merged cell get.
    return {};
}

// "1.234,50" and "(12%)" are amounts, "12 km" is not. A lone "-" has no digit and is none either;
// text_look deals with it by itself.
bool is_amount(std::string_view text) {
    return text.find_first_of("0123456789") != text.npos &&
           text.find_first_not_of("0123456789 \r\n%()+,-.") == text.npos;
}

struct TextLook {
    Align align = Align::Left;
    bool bold = false;
};

// Made for one table and used once. It keeps references to the page and the block, which must
// outlive it, and pointers into its own copy of the table, so it must not be copied after
// map_cells.
class TableBuilder {
  public:
    TableBuilder(const Page& page, const layout::TableBlock& block, const TablePicture* picture)
        : page_(page),
          block_(block),
          source_(*block.table),
          header_rows_(block.header_rows),
          picture_(picture) {
        // The mark in the id goes before the HTML, which is read only for tables without it.
        frame_ = source_.id.find(table::borderless_id_mark) != std::string::npos
                     ? FrameStyle::Borderless
                     : table::parse_frame_style(source_.html);
        // A structure that the user has edited is not split again.
        if (frame_ == FrameStyle::Borderless && !page.table_structure_edited)
            split_ = split_stacked_rows(page, source_);
        if (split_) limit_header_to_first_row();
        // Has to follow the split, as the widths are measured on the cells of `source_`.
        widths_ = compute_docx_column_widths(source_, static_cast<std::uint32_t>(block.width_twips));
        // Comes last, because it keeps pointers to the cells; any later change to them would leave
        // these dangling.
        map_cells();
    }

    Table build() {
        Table result;
        result.width = static_cast<std::uint32_t>(block_.width_twips);
        result.grid = widths_;
        result.align = block_.alignment == layout::Alignment::Left    ? Align::Left
                       : block_.alignment == layout::Alignment::Right ? Align::Right
                                                                      : Align::Center;
        if (is_box()) {
            result.margins = {80, 140, 80, 140};
            // With a picture the borders of a box are set cell by cell in set_look instead.
            if (!picture_) result.borders = Border{"single", 2, "000000"};
        } else {
            // A fifth of the narrowest column, but 80 at most: a column of 300 gives 60, one of
            // 500 gives 80. Otherwise the margins would eat up the text of a narrow column.
            const std::uint32_t side =
                widths_.empty() ? 0 : std::min(*std::ranges::min_element(widths_) / 5, 80u);
            result.margins = {35, side, 35, side};
            result.grid_style = frame_ != FrameStyle::Borderless;
        }
        const std::uint64_t repeated = repeated_rows();
        for (std::uint64_t r = 0; r < source_.rows; ++r) {
            Row row{.header = r < repeated, .can_split = false, .cells = {}};
            for (std::uint64_t c = 0; c < source_.cols;) {
                row.cells.push_back(make_cell(r, c));
                // A cell spans one column or more, so this moves on at each step and the spans of
                // a row add up to the columns of the grid.
                c += row.cells.back().span;
            }
            result.rows.push_back(std::move(row));
        }
        return result;
    }

  private:
    bool is_box() const { return frame_ == FrameStyle::Box; }

    // After a split the old count of header rows may reach into the body. It is held to the
    // tallest cell of the first row: a count of 3 with spans of 1 and 2 becomes 2.
    void limit_header_to_first_row() {
        std::uint64_t tallest = 1;
        for (const TableCell& cell : source_.cells)
            if (cell.row_idx == 0) tallest = std::max(tallest, cell.row_span);
        header_rows_ = std::min(header_rows_, tallest);
    }

    // Which cell covers each place of the grid; the first one wins where two overlap.
    void map_cells() {
        // Places that no cell covers stay null, and make_cell writes an empty cell for them. Spans
        // that run out of the grid are cut at its edge.
        owner_.assign(source_.rows * source_.cols, nullptr);
        for (const TableCell& cell : source_.cells)
            for (std::uint64_t r = cell.row_idx; r < std::min(source_.rows, cell.row_idx + rows_of(cell));
                 ++r)
                for (std::uint64_t c = cell.col_idx;
                     c < std::min(source_.cols, cell.col_idx + columns_of(cell)); ++c)
                    if (const TableCell*& place = owner_[r * source_.cols + c]; !place) place = &cell;
    }

    const TableCell* owner(std::uint64_t r, std::uint64_t c) const { return owner_[r * source_.cols + c]; }

    // Writes the cell that begins at column c of row r. A cell over several rows is written once
    // in each of them, with its text in the first and a mark to continue in the others.
    Cell make_cell(std::uint64_t r, std::uint64_t c) {
        const TableCell* cell = owner(r, c);
        Cell result;
        result.center_vertically = true;
        std::uint64_t end = c + 1;
        while (cell && end < source_.cols && owner(r, end) == cell) ++end;
        // Taken from the places that the cell really holds in this row, which can be fewer than
        // its own span where cells overlap.
        result.span = static_cast<std::uint32_t>(end - c);
        for (; c < end; ++c) result.width += widths_[c];
        if (!cell) return result;

        const bool starts = cell->row_idx == r;
        if (rows_of(*cell) > 1) result.merge = starts ? Cell::Merge::Restart : Cell::Merge::Continue;
        // Wide is a cell over all columns or all but one: 4 or 5 of 5. Such a row reads as a
        // heading within the table.
        const bool is_wide = result.span > 1 && result.span + 1 >= source_.cols;
        if (starts) fill_text(*cell, is_wide, result);
        set_look(*cell, r, is_wide, result);
        return result;
    }

    // The first rule that fits decides: header, wide row, number column, dash, amount. So a number
    // in a header is centred and bold and not set to the right.
    TextLook text_look(const TableCell& cell, std::string_view text, bool is_wide) const {
        if (is_box()) return {};
        if (cell.row_idx < header_rows_) return {Align::Center, true};
        if (is_wide) return {Align::Left, true};
        // Short text in the first column, such as "12" or "IV", is taken for the number of the
        // row.
        const bool is_number_column =
            cell.col_idx == 0 && count_characters(text) <= 6 && text.find('\n') == text.npos;
        if (is_number_column || text == "-") return {Align::Center, false};
        return {is_amount(text) ? Align::Right : Align::Left, false};
    }

    // The composed text decides on look and segments; the lines behind it go along in `content`
    // for the paragraphs to be built from.
    void fill_text(const TableCell& cell, bool is_wide, Cell& result) const {
        const std::string text =
            table::compose_cell_text_from_lines(page_.index, source_.id, cell, page_.lines);
        CellText content;
        content.lines = table::collect_lines_in_cell(page_.index, source_.id, cell, page_.lines);
        const std::string whole = join(table::collect_nonempty_trimmed_texts(content.lines), " ");
        const TextLook look = text_look(cell, trim(text), is_wide);
        content.align = look.align;
        content.bold = look.bold;
        content.whole = whole;
        content.font_size = static_cast<std::uint32_t>(block_.font_size);
        std::vector<std::string_view> segments;
        // An empty piece between two line breaks is kept, and an empty text still gives one
        // segment. The segments are views into `text`, which has to live until the paragraphs are
        // built.
        for (std::string_view rest = text;;) {
            const std::size_t end = rest.find('\n');
            segments.push_back(rest.substr(0, end));
            if (end == rest.npos) break;
            rest.remove_prefix(end + 1);
        }
        result.paragraphs = build_docx_text_paragraphs(segments, content);
    }

    // Borders and shading. A merged cell shows its upper edge in its first row only and its
    // lower one in its last.
    void set_look(const TableCell& cell, std::uint64_t r, bool is_wide, Cell& result) const {
        const bool first = cell.row_idx == r, last = r + 1 == cell.row_idx + rows_of(cell);
        // A split table takes nothing from the picture. As only borderless tables are split, it
        // does not reach the shading below either and has just the rules of the user.
        if (picture_ && !split_) {
            const table::CellPixelStyle style =
                table::detect_table_pixel_rules(picture_->image, picture_->mask, cell);
            result.fill = style.shading.value_or("");
            const auto border = [&](EdgeRuleStyle edge) {
                // Faint rules of a grid are lost on some scans; a grid has them all.
                const bool grid = frame_ == FrameStyle::None || frame_ == FrameStyle::HalfBordered;
                return printed_border(grid && edge == EdgeRuleStyle::None ? EdgeRuleStyle::Thin : edge);
            };
            result.borders = {first ? border(style.top) : Border{}, border(style.left),
                              last ? border(style.bottom) : Border{}, border(style.right)};
        } else if (frame_ == FrameStyle::None || frame_ == FrameStyle::HalfBordered) {
            // Without a picture the header rows and the wide rows of a grid are shaded by rule.
            // Its borders are left to the grid style that build() sets.
            result.fill = cell.row_idx < header_rows_ ? "F2F4F8" : is_wide ? "F8FAFC" : "";
        }
        // Must stay last, so that the rules of the user are applied over what was detected.
        user_rules_.apply(cell, first, last, result.borders);
    }

    // How many rows to repeat at the top of each page. One row is always left as body, so a table
    // of a single row repeats none.
    std::uint64_t repeated_rows() const {
        const bool grid = frame_ != FrameStyle::Borderless && !is_box();
        if (!grid || source_.rows == 0 || !first_row_is_text_header(source_.cells)) return 0;
        return std::min(source_.rows - 1, header_rows_);
    }

    const Page& page_;
    const layout::TableBlock& block_;
    // A copy, as splitting stacked rows may change it while the block stays as it is.
    lumora::Table source_;
    std::uint64_t header_rows_;
    const TablePicture* picture_;
    FrameStyle frame_ = FrameStyle::None;
    bool split_ = false;
    std::vector<std::uint32_t> widths_;
    std::vector<const TableCell*> owner_;
    // Members are set up in the order they are declared, so this one has to stay behind `page_`
    // and `source_`.
    UserRules user_rules_{page_, source_};
};

// One width in pixels for each column. Cells of a single column are the better witness; those that
// span several share their width evenly and count only where a column has no cell of its own.
std::vector<float> column_estimates(const lumora::Table& table) {
    std::vector<std::vector<float>> single(table.cols), spanning(table.cols);
    for (const TableCell& cell : table.cells) {
        const std::uint64_t span = columns_of(cell);
        if (cell.col_idx + span > table.cols) continue;
        const float share = polygon_box(cell.polygon).width() / static_cast<float>(span);
        // A broken or empty polygon would spoil the sum of all widths, so it is left out.
        if (!std::isfinite(share) || share <= 0) continue;
        for (std::uint64_t c = cell.col_idx; c < cell.col_idx + span; ++c)
            (span == 1 ? single : spanning)[c].push_back(share);
    }
    // For columns without a usable cell. At least 1, so that the widths never add up to zero.
    const float even = std::max(polygon_box(table.polygon).width() / static_cast<float>(table.cols), 1.0f);
    std::vector<float> estimates;
    for (std::uint64_t c = 0; c < table.cols; ++c) {
        std::vector<float>& shares = single[c].empty() ? spanning[c] : single[c];
        std::ranges::stable_sort(shares, TotalOrder{});
        // The middle one, so a single cell with a wrong box has no weight: 100, 110, 300 gives
        // 110. Of two it is the larger.
        estimates.push_back(shares.empty() ? even : shares[shares.size() / 2]);
    }
    return estimates;
}

}  // namespace

Table write_docx_table(const Page& page, const layout::TableBlock& block, const TablePicture* picture) {
    return TableBuilder(page, block, picture).build();
}

// Splits `total` by the estimates so that each column has at least 1. The widths add up to exactly
// `total`, unless it is no larger than the number of columns; then each column gets 1.
std::vector<std::uint32_t> compute_docx_column_widths(const lumora::Table& table, std::uint32_t total) {
    const std::vector<float> estimates = column_estimates(table);
    const auto columns = static_cast<std::uint32_t>(table.cols);
    // What is left once each column has its 1, without wrapping where there is too little.
    const std::uint32_t shared = total > columns ? total - columns : 0;
    float sum = 0;
    for (const float estimate : estimates) sum += estimate;
    std::vector<std::uint32_t> widths;
    std::uint32_t before = 0;
    float reached = 0;
    for (std::size_t c = 0; c < estimates.size(); ++c) {
        reached += estimates[c];
        // The running boundary is rounded and not each width, so rounding errors do not add up.
        // Estimates of 100 and 200 with a total of 1000 share 998: the boundaries are 333 and 998,
        // the widths 334 and 666. The last boundary is set outright, and the clamp keeps the
        // unsigned difference below from wrapping.
        const auto boundary =
            c + 1 == estimates.size()
                ? shared
                : std::clamp(
                      to_integer<std::uint32_t>(std::round(reached / sum * static_cast<float>(shared))),
                      before, shared);
        widths.push_back(boundary - before + 1);
        before = boundary;
    }
    return widths;
}

// Needs two cells with letters in the first row, the first of which does not begin with a digit.
// "Name", "Amount" is a header; "1. Scope", "Price" is not, and neither is a title that stands
// alone. Blank cells are passed over.
bool first_row_is_text_header(std::span<const TableCell> cells) {
    const auto has_letter = [](std::string_view text) { return count_letters(text) > 0; };
    const auto in_first_row = [](const TableCell& cell) { return cell.row_idx == 0 && !is_blank(cell.text); };
    const auto first = std::ranges::find_if(cells, in_first_row);
    if (first == cells.end() || !has_letter(first->text)) return false;
    std::size_t start = 0;
    if (is_numeric(next_character(trim(first->text), start))) return false;
    return std::any_of(first + 1, cells.end(),
                       [&](const TableCell& c) { return in_first_row(c) && has_letter(c.text); });
}

// Returns how many header rows the lower table repeats, or 0 if it is no continuation. Tables
// without header rows give 0 as well. The checks go from cheap to costly, and one that fails is
// enough.
std::uint64_t table_continues_previous_page(const PageEntry& previous, const PageEntry& next) {
    if (!previous.same_paper(next) || previous.paper.image_page || next.paper.image_page || !next.continues)
        return 0;
    if (previous.blocks.empty() || next.blocks.empty()) return 0;
    const auto* above = std::get_if<layout::TableBlock>(&previous.blocks.back());
    const auto* below = std::get_if<layout::TableBlock>(&next.blocks.front());
    if (!above || !below) return 0;
    const lumora::Table &upper = *above->table, &lower = *below->table;
    const float bottom = polygon_box(upper.polygon).y1;
    // The upper table has to reach into the last 28 percent of its page, and the lower one has to
    // begin in the first quarter of the next.
    if (bottom < 0.72f * static_cast<float>(previous.page->height)) return 0;
    if (below->top > 0.25f * static_cast<float>(next.page->height)) return 0;

    const std::uint64_t header = above->header_rows;
    // Each table must have a row below its header. This also keeps `upper.rows - 1` below from
    // wrapping.
    if (upper.cols != lower.cols || header != below->header_rows || header >= upper.rows ||
        header >= lower.rows)
        return 0;
    // The larger less the smaller, as the widths are unsigned.
    const auto difference = [](auto a, auto b) { return a > b ? a - b : b - a; };
    if (difference(above->width_twips, below->width_twips) > previous.text_width() / 20) return 0;
    if (!first_row_is_text_header(upper.cells) || !first_row_is_text_header(lower.cells)) return 0;
    if (table::has_box_or_borderless_frame(upper) || table::has_box_or_borderless_frame(lower)) return 0;
    // Both are brought to the same total of 10000, so scans of different size can be compared. A
    // column may then differ by 350, or 3.5 percent of the table.
    const auto upper_widths = compute_docx_column_widths(upper, 10000),
               lower_widths = compute_docx_column_widths(lower, 10000);
    for (std::size_t c = 0; c < upper_widths.size(); ++c)
        if (difference(upper_widths[c], lower_widths[c]) > 350) return 0;
    const auto last_number = table::parse_first_column_number(upper.cells, upper.rows - 1);
    const auto next_number = table::parse_first_column_number(lower.cells, header);
    // Row numbers have to go on across the break: after 12 only 13 will do. If either row has no
    // number, this says nothing and the headers decide.
    if (last_number && next_number && *next_number != *last_number + 1) return 0;
    return table::collect_header_cells(upper.cells, header) ==
                   table::collect_header_cells(lower.cells, header)
               ? header
               : 0;
}

}  // namespace lumora::docx
