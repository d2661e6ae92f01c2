#include "table/editing/cell_merging.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "table/cells/cell_lines.h"
#include "table/editing/axis.h"
#include "table/editing/rule_list.h"

namespace lumora::table {
namespace {

// Rows r0 to r1 - 1 and columns c0 to c1 - 1.
struct GridRect {
    std::uint64_t r0, r1, c0, c1;
    [[nodiscard]] std::uint64_t area() const { return (r1 - r0) * (c1 - c0); }
    [[nodiscard]] bool overlaps(const GridRect& o) const {
        return r0 < o.r1 && r1 > o.r0 && c0 < o.c1 && c1 > o.c0;
    }
};

GridRect grid_rect(const TableCell& c) {
    return {c.row_idx, c.row_idx + std::max<std::uint64_t>(c.row_span, 1), c.col_idx,
            c.col_idx + std::max<std::uint64_t>(c.col_span, 1)};
}

GridRect united(const GridRect& a, const GridRect& b) {
    return {std::min(a.r0, b.r0), std::max(a.r1, b.r1), std::min(a.c0, b.c0), std::max(a.c1, b.c1)};
}

GridRect bounding_rect(std::span<const TableCell> cells) {
    GridRect rect = grid_rect(cells.front());
    for (const TableCell& cell : cells) rect = united(rect, grid_rect(cell));
    return rect;
}

Box bounding_box(std::span<const TableCell> cells) {
    Box box = polygon_box(cells.front().polygon);
    for (const TableCell& cell : cells) box = lumora::united(box, polygon_box(cell.polygon));
    return box;
}

void sort_cells(std::vector<TableCell>& cells) {
    std::ranges::stable_sort(cells, {}, [](const TableCell& c) { return std::pair(c.row_idx, c.col_idx); });
}

std::string join_cell_texts(std::span<const TableCell> cells, std::string TableCell::*field) {
    std::vector<std::string_view> texts;
    for (const TableCell& cell : cells)
        if (const auto text = trim(cell.*field); !text.empty()) texts.push_back(text);
    return join(texts, " ");
}

TableCell merged_cell(std::span<const TableCell> cells) {
    const GridRect rect = bounding_rect(cells);
    float score_sum = 0;
    for (const TableCell& cell : cells) score_sum += cell.score;
    const bool edited = std::ranges::find(cells, TextStatus::Edited, &TableCell::status) != cells.end();
    return {.id = cells.front().id,
            .row_idx = rect.r0,
            .col_idx = rect.c0,
            .row_span = rect.r1 - rect.r0,
            .col_span = rect.c1 - rect.c0,
            .polygon = box_polygon(bounding_box(cells)),
            .text = join_cell_texts(cells, &TableCell::text),
            .auto_text = join_cell_texts(cells, &TableCell::auto_text),
            .score = score_sum / static_cast<float>(cells.size()),
            .status = edited ? TextStatus::Edited : TextStatus::Auto};
}

// The cells on the two sides of a rule.
struct RuleSides {
    std::vector<const TableCell*> before;
    std::vector<const TableCell*> after;
};

RuleSides cells_beside(const Table& table, const TableRule& rule) {
    constexpr float min_overlap = 4;
    RuleSides sides;
    for (const TableCell& cell : table.cells) {
        const Box box = polygon_box(cell.polygon);
        if (!(overlap(along(box, rule.vertical), {rule.start, rule.end}) > min_overlap)) continue;
        const Range edges = across(box, rule.vertical);
        if (std::abs(edges.end - rule.position) <= same_rule_distance) sides.before.push_back(&cell);
        if (std::abs(edges.start - rule.position) <= same_rule_distance) sides.after.push_back(&cell);
    }
    return sides;
}

using Block = std::vector<std::string>;  // ids of cells to merge

bool same_extent(const TableCell& a, const TableCell& b, bool vertical) {
    const Range ra = along(polygon_box(a.polygon), vertical), rb = along(polygon_box(b.polygon), vertical);
    return std::abs(ra.start - rb.start) <= same_rule_distance &&
           std::abs(ra.end - rb.end) <= same_rule_distance;
}

// Pairs that face each other over the rule; when there are none, all its neighbours at once.
std::vector<Block> blocks_over_rule(const Table& table, const TableRule& rule) {
    const RuleSides sides = cells_beside(table, rule);
    std::vector<Block> blocks;
    for (const TableCell* a : sides.before)
        for (const TableCell* b : sides.after)
            if (same_extent(*a, *b, rule.vertical)) blocks.push_back({a->id, b->id});
    if (!blocks.empty() || sides.before.empty() || sides.after.empty()) return blocks;
    Block all;
    for (const auto* side : {&sides.before, &sides.after})
        for (const TableCell* cell : *side)
            if (std::ranges::find(all, cell->id) == all.end()) all.push_back(cell->id);
    return {all};
}

// The cells become one, under the id of the first.
void merge_cells(Page& page, Table& table, const Block& ids) {
    const auto first_chosen = std::stable_partition(
        table.cells.begin(), table.cells.end(),
        [&](const TableCell& cell) { return std::ranges::find(ids, cell.id) == ids.end(); });
    std::vector<TableCell> chosen(std::make_move_iterator(first_chosen),
                                  std::make_move_iterator(table.cells.end()));
    table.cells.erase(first_chosen, table.cells.end());
    sort_cells(chosen);

    TableCell merged = merged_cell(chosen);
    for (const TableCell& cell : std::span(chosen).subspan(1)) {
        const std::string old_prefix = cell_line_prefix(page.index, table.id, cell.id);
        const std::string new_prefix =
            fmt::format("{}m{}-", cell_line_prefix(page.index, table.id, merged.id), cell.id);
        for (Line& line : page.lines)
            if (line.id.starts_with(old_prefix)) line.id.replace(0, old_prefix.size(), new_prefix);
    }
    table.cells.push_back(std::move(merged));
    normalize_table_grid(table);
}

}  // namespace

Table* find_table(Page& page, std::string_view table_id) {
    const auto table = std::ranges::find(page.tables, table_id, &Table::id);
    return table == page.tables.end() ? nullptr : &*table;
}

void normalize_table_grid(Table& table) {
    if (table.cells.empty()) {
        table.rows = table.cols = 1;
        return;
    }
    for (TableCell& cell : table.cells) {
        cell.row_span = std::max<std::uint64_t>(cell.row_span, 1);
        cell.col_span = std::max<std::uint64_t>(cell.col_span, 1);
    }
    sort_cells(table.cells);
    const GridRect rect = bounding_rect(table.cells);
    table.rows = rect.r1;
    table.cols = rect.c1;
    table.polygon = box_polygon(bounding_box(table.cells));
}

void fill_cell_from_page_lines(TableCell& cell, std::span<const Line> lines) {
    std::vector<Line> inside;
    for (const Line& line : lines)
        if (polygon_contains(cell.polygon, polygon_center(line.polygon))) inside.push_back(line);
    sort_lines_into_rows(inside, 10);
    cell.text = cell.auto_text = join_cell_lines(inside);
    cell.status = TextStatus::Auto;
    float sum = 0;
    for (const Line& line : inside) sum += line.score;
    cell.score = inside.empty() ? 1.0f : sum / static_cast<float>(inside.size());
}

bool is_rectangular_cell_block(const Table& table, std::span<const std::string> cell_ids) {
    if (cell_ids.size() < 2) return false;
    std::vector<TableCell> chosen, others;
    for (const TableCell& cell : table.cells)
        (std::ranges::find(cell_ids, cell.id) != cell_ids.end() ? chosen : others).push_back(cell);
    if (chosen.size() != cell_ids.size()) return false;
    const GridRect rect = bounding_rect(chosen);
    std::uint64_t area = 0;
    for (const TableCell& cell : chosen) area += grid_rect(cell).area();
    return area == rect.area() && std::ranges::none_of(others, [&](const TableCell& cell) {
               return grid_rect(cell).overlaps(rect);
           });
}

Result<> erase_rule_merge_cells(Page& page, std::string_view table_id, std::span<const TableRule> rules) {
    if (rules.empty()) return fail("Chưa chạm vào đường kẻ phân chia ô nào để xóa");
    bool merged = false;
    for (const TableRule& rule : rules) {
        Table* table = find_table(page, table_id);
        if (!table) return fail(fmt::format("Không tìm thấy bảng {}", table_id));
        for (const Block& block : blocks_over_rule(*table, rule)) {
            // An earlier merge may have taken one of the cells.
            if (!is_rectangular_cell_block(*table, block)) continue;
            merge_cells(page, *table, block);
            merged = true;
        }
    }
    if (!merged)
        return fail(
            "Không thể xóa vạch chia này (chỉ xóa được vạch ngăn giữa các ô ghép thành hình chữ nhật)");
    std::erase_if(page.table_rule_edits,
                  [&](const TableRuleEdit& edit) { return edit.table_id == table_id; });
    return {};
}

}  // namespace lumora::table
