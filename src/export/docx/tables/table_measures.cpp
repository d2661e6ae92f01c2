/*
 * Measures how a printed table was set, in twips, from all its parts together, so that a table
 * over several pages gets one set of values. Column widths come first, as the narrowest one limits
 * the side margin. The margin in turn is needed to fit the columns to their texts. Line spacing
 * and paragraph gap follow from the distances between lines, and the spacing has to be known
 * before the gap.
 */
#include "export/docx/tables/table_measures.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "document/print/line_room.h"
#include "document/print/type_width.h"
#include "export/docx/tables/cell_layout.h"
#include "export/docx/tables/column_widths.h"
#include "wording/leader_line.h"

namespace lumora::docx {
namespace {

using namespace document;

// What the cells of one column say of its width, in twips.
struct ColumnSamples {
    std::vector<LineRoom> rooms;  // for the text, between the margins
    float longest_word = 0;

    // Heads are set in bold even where they were printed plain.
    void add(const CellLayout& cell, float em, bool head) {
        for (const LineRoom& room : cell.rooms()) rooms.push_back({room.least * em, room.most * em});
        for (const Line& line : cell.lines()) {  // a longer word was broken on paper, too
            layout::TextStyle style = line_style(line);
            // Bold words are wider, so a column measured with plain ones could be too narrow for
            // its head.
            style.bold |= head;
            for (const std::string_view word : split_words(line.text)) {
                if (wording::is_blank_line(word)) continue;  // dots to write on
                longest_word =
                    std::max(longest_word, text_width_in_ems(word, style, line_typeface(line)) * em);
            }
        }
    }
};

// Of all cells, in twips.
struct TableSamples {
    std::vector<ColumnSamples> columns;
    std::vector<float> side_rooms;
    std::vector<float> line_steps, paragraph_steps;  // from one line to the next
};

void add_samples(const TablePart& part, TableSamples& samples) {
    const lumora::Table& table = *part.block->table;
    // The font size counts half points, so 24 gives an em of 240 twips.
    const float em = static_cast<float>(part.block->font_size) * 10;
    for (const TableCell& cell : table.cells) {
        const CellLayout layout = lay_out_cell(*part.page, table, cell);
        if (layout.turn() != TextTurn::None) continue;  // its lines run along the column
        if (const auto room = layout.side_room()) samples.side_rooms.push_back(*room * part.twips_a_pixel);
        for (const CellLayout::Step& step : layout.steps())
            (step.to_paragraph ? samples.paragraph_steps : samples.line_steps)
                .push_back(step.pixels * part.twips_a_pixel);
        // A cell over several columns tells nothing about the width of one, though its margins and
        // line steps were counted above.
        if (cell.col_span <= 1 && cell.col_idx < samples.columns.size())
            samples.columns[cell.col_idx].add(layout, em, cell.row_idx < part.block->header_rows);
    }
}

// Takes the median of each column over the parts, so one badly measured page does not set the
// width: 2000, 2100 and 2900 give 2100. Needs at least one part, and as many columns in each as in
// the first.
std::vector<std::uint32_t> printed_widths(std::span<const TablePart> parts) {
    std::vector<std::vector<std::uint32_t>> found(parts.front().block->table->cols);
    for (const TablePart& part : parts) {
        const lumora::Table& table = *part.block->table;
        const float total = polygon_box(table.polygon).width() * part.twips_a_pixel;
        const auto widths = compute_docx_column_widths(table, to_integer<std::uint32_t>(std::round(total)));
        for (std::size_t c = 0; c < found.size(); ++c) found[c].push_back(widths[c]);
    }
    std::vector<std::uint32_t> widths;
    for (const auto& column : found) widths.push_back(percentile(column, 0.5));
    return widths;
}

// The smallest distance that texts keep from the rules.
std::uint32_t find_side_margin(const std::vector<float>& side_rooms, std::uint32_t narrowest_column) {
    constexpr std::uint32_t least = 30, most = 108, usual = 80;
    const auto printed =
        side_rooms.empty() ? usual : to_integer<std::uint32_t>(std::max(percentile(side_rooms, 0.02), 0.0f));
    // The two margins together take at most two fifths of the narrowest column. A printed 150 is
    // cut to 108, and to 80 if that column is 400 wide. This last limit can go below the least
    // margin.
    return std::min(std::clamp(printed, least, most), narrowest_column / 5);
}

// Replaces each printed width by one that suits the lines of the column, but never less than its
// longest word needs. A word of 900 with margins of 80 asks for 900 + 40 + 160 = 1100. The sum of
// the columns may change.
void fit_columns(const std::vector<ColumnSamples>& columns, TableMeasures& measures) {
    constexpr float slack = 40;
    const float margins = 2 * static_cast<float>(measures.side_margin);
    for (std::size_t c = 0; c < columns.size(); ++c) {
        const float printed = static_cast<float>(measures.widths[c]) - margins;
        const float width = find_common_width(columns[c].rooms, printed).value_or(printed);
        const float least = columns[c].longest_word + slack;
        measures.widths[c] = to_integer<std::uint32_t>(std::round(std::max(width, least) + margins));
    }
}

void measure_heights(const TableSamples& samples, std::uint64_t font_size, TableMeasures& measures) {
    if (!samples.line_steps.empty()) measures.line_spacing = find_line_spacing(samples.line_steps, font_size);
    // A spacing of 240 stands for single lines. What a step between paragraphs has beyond one line
    // is the gap: a median of 400 with lines of 280 leaves 120.
    const float line = single_line_height(font_size) * static_cast<float>(measures.line_spacing) / 240;
    if (!samples.paragraph_steps.empty())
        measures.paragraph_gap = whole_points(percentile(samples.paragraph_steps, 0.5) - line);
}

}  // namespace

// A point has 20 twips, so 133 becomes 140. Negative values give 0.
std::uint32_t whole_points(float twips) {
    return to_integer<std::uint32_t>(std::round(std::max(twips, 0.0f) / 20)) * 20;
}

std::uint32_t find_line_spacing(const std::vector<float>& steps, std::uint64_t font_size) {
    constexpr float most = 1.5f, least = 1.04f;  // less than that is one of measuring
    const float spacing = percentile(steps, 0.5) / single_line_height(font_size);
    return spacing < least ? 240 : to_integer<std::uint32_t>(std::round(240 * std::min(spacing, most)));
}

TableMeasures measure_table(std::span<const TablePart> parts) {
    TableMeasures result{printed_widths(parts)};
    // A table without columns has no narrowest one to look up below.
    if (result.widths.empty()) return result;
    TableSamples samples{std::vector<ColumnSamples>(result.widths.size()), {}, {}, {}};
    for (const TablePart& part : parts) add_samples(part, samples);
    // Must come before fit_columns, which overwrites the printed widths that the margin is limited
    // by.
    result.side_margin = find_side_margin(samples.side_rooms, *std::ranges::min_element(result.widths));
    fit_columns(samples.columns, result);
    measure_heights(samples, parts.front().block->font_size, result);
    return result;
}

}  // namespace lumora::docx
