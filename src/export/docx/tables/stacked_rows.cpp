#include "export/docx/tables/stacked_rows.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "table/cells/cell_lines.h"

namespace lumora::docx {
namespace {

struct StackedLine {
    const Line* line = nullptr;
    float center = 0;
    float height = 0;
};

using CellLines = std::vector<StackedLine>;  // top to bottom

CellLines own_lines(const Page& page, const lumora::Table& table, const TableCell& cell) {
    const std::string prefix = table::cell_line_prefix(page.index, table.id, cell.id) + "l";
    CellLines lines;
    for (const Line& line : page.lines) {
        if (!line.id.starts_with(prefix)) continue;
        const Box box = polygon_box(line.polygon);
        lines.push_back({&line, polygon_center(line.polygon).y, box.height()});
    }
    std::ranges::stable_sort(lines, {}, &StackedLine::center);
    return lines;
}

bool reads_as_stack(const Page& page, const lumora::Table& table, const TableCell& cell,
                    const CellLines& lines) {
    if (lines.size() != cell.row_span) return false;
    if (table::compose_cell_text_from_lines(page.index, table.id, cell, page.lines) != cell.text)
        return false;
    std::vector<std::string_view> words;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Line& line = *lines[i].line;
        if (line.status == TextStatus::Edited || is_blank(line.text)) return false;
        if (i > 0 &&
            !(lines[i].center - lines[i - 1].center > std::max(lines[i].height, lines[i - 1].height)))
            return false;
        for (const std::string_view word : split_words(line.text)) words.push_back(word);
    }
    return split_words(cell.text) == words;
}

bool level_with(const CellLines& a, const CellLines& b) {
    for (std::size_t i = 0; i < a.size(); ++i)
        if (!(std::abs(a[i].center - b[i].center) <= 0.65f * std::max(a[i].height, b[i].height)))
            return false;
    return true;
}

// The cells that start in the row, when they can be parted: all as tall, none reached into
// by a cell from above.
std::vector<std::size_t> stacked_cells(const lumora::Table& table, std::uint64_t row) {
    std::vector<std::size_t> cells;
    for (std::size_t i = 0; i < table.cells.size(); ++i)
        if (table.cells[i].row_idx == row) cells.push_back(i);
    if (cells.size() < 2) return {};
    const std::uint64_t span = table.cells[cells.front()].row_span;
    if (span < 2 || row + span > table.rows) return {};
    for (const TableCell& cell : table.cells) {
        if (cell.row_idx == row) {
            if (cell.row_span != span || cell.status == TextStatus::Edited || is_blank(cell.text)) return {};
        } else if (cell.row_idx < row + span &&
                   cell.row_idx + std::max<std::uint64_t>(cell.row_span, 1) > row) {
            return {};
        }
    }
    return cells;
}

TableCell cell_of_line(const TableCell& cell, std::uint64_t row, const StackedLine& line) {
    TableCell part = cell;
    part.row_idx = row;
    part.row_span = 1;
    part.text = line.line->text;
    const float top = line.center - line.height / 2, bottom = line.center + line.height / 2;
    part.polygon[0].y = part.polygon[1].y = top;
    part.polygon[2].y = part.polygon[3].y = bottom;
    return part;
}

}  // namespace

bool split_stacked_rows(const Page& page, lumora::Table& table) {
    bool any = false;
    for (std::uint64_t row = 0; row < table.rows;) {
        const std::vector<std::size_t> cells = stacked_cells(table, row);
        std::vector<CellLines> lines;
        for (const std::size_t i : cells) lines.push_back(own_lines(page, table, table.cells[i]));
        bool stacked = !cells.empty();
        for (std::size_t i = 0; stacked && i < cells.size(); ++i)
            stacked = reads_as_stack(page, table, table.cells[cells[i]], lines[i]) &&
                      level_with(lines[0], lines[i]);
        if (!stacked) {
            ++row;
            continue;
        }
        const std::uint64_t span = table.cells[cells.front()].row_span;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            const TableCell whole = table.cells[cells[i]];
            table.cells[cells[i]] = cell_of_line(whole, row, lines[i][0]);
            for (std::uint64_t k = 1; k < span; ++k)
                table.cells.push_back(cell_of_line(whole, row + k, lines[i][k]));
        }
        row += span;
        any = true;
    }
    return any;
}

}  // namespace lumora::docx
