#include <algorithm>
#include <functional>

#include "base/rows.h"
#include "base/text.h"
#include "table/model/model_tables.h"
#include "table/record/validation.h"
#include "wording/folding.h"
#include "wording/statement_text.h"

namespace lumora::table {
namespace {

bool is_list_marker(std::string_view text) {
    constexpr std::u32string_view markers = U"•‣*∙■□▪▫◆◇●◦❖➢➤";
    return std::ranges::all_of(to_utf32(text),
                               [&](char32_t c) { return is_white_space(c) || markers.contains(c); });
}

// Whether texts stand in enough rows and columns of the grid.
bool is_filled(const Table& table, std::size_t needed_rows) {
    std::vector<std::size_t> rows(table.rows);
    std::vector<std::size_t> columns(table.cols);
    std::size_t filled = 0;
    for (const TableCell& cell : table.cells) {
        if (is_blank(cell.text)) continue;
        filled += 1;
        if (cell.row_idx < rows.size()) ++rows[cell.row_idx];
        if (cell.col_idx < columns.size()) ++columns[cell.col_idx];
    }
    const auto places = static_cast<float>(std::max<std::uint64_t>(table.rows * table.cols, 1));
    if (filled <= 5 || static_cast<float>(filled) / places < 0.3f) return false;
    const auto count_from = [](const std::vector<std::size_t>& counts, std::size_t least) {
        return static_cast<std::size_t>(
            std::ranges::count_if(counts, [=](std::size_t n) { return n >= least; }));
    };
    const std::size_t busy_rows = count_from(rows, 2);
    return busy_rows >= needed_rows && 5 * busy_rows >= 2 * rows.size() &&
           count_from(columns, std::max<std::size_t>(rows.size() / 5, 2)) >= 2;
}

// Whether the lines in and around the table form rows with gaps in them.
bool shows_columns(const Table& table, std::span<const Line> lines, std::size_t needed_rows) {
    constexpr float margin = 12;
    Box area = polygon_box(table.polygon);
    area = {area.x0 - margin, area.y0 - margin, area.x1 + margin, area.y1 + margin};
    std::vector<Box> boxes;
    for (const Line& line : lines) {
        const Box box = polygon_box(line.polygon);
        if (area.contains(box.center()) && !is_list_marker(line.text)) boxes.push_back(box);
    }
    if (boxes.size() < 6) return false;
    const auto rows = group_into_rows(std::move(boxes), std::identity());
    const auto has_gap = [](const std::vector<Box>& row) {
        const auto stand_apart = [](const Box& a, const Box& b) { return b.x0 - a.x1 >= 10; };
        return std::ranges::adjacent_find(row, stand_apart) != row.end();
    };
    const auto with_gap = static_cast<std::size_t>(std::ranges::count_if(rows, has_gap));
    return with_gap >= needed_rows && 5 * with_gap >= 2 * std::max<std::size_t>(table.rows, rows.size());
}

// The particulars of a party to a contract or of a person stand in columns, too.
bool holds_particulars(const Table& table) {
    const auto count = std::ranges::count_if(table.cells, [&](const TableCell& cell) {
        return cell.col_idx == 0 && wording::labels_particulars(wording::folded(trim(cell.text)));
    });
    return count >= 2 && 2 * static_cast<std::uint64_t>(count) >= table.rows;
}

}  // namespace

bool accept_slanet_table(const Table& table, std::span<const Line> lines,
                         std::span<const LayoutRegion> regions) {
    if (lines.empty()) return true;
    const std::size_t needed_rows = table.rows >= 5 ? 3 : 2;
    return is_filled(table, needed_rows) && shows_columns(table, lines, needed_rows) &&
           !holds_particulars(table) && is_accepted_candidate(table, regions);
}

}  // namespace lumora::table
