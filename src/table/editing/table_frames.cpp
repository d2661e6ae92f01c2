#include "table/editing/table_frames.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "store/table_marks.h"
#include "table/cells/cell_lines.h"
#include "table/editing/cell_merging.h"

namespace lumora::table {
namespace {

std::string free_table_id(Page& page) {
    for (std::size_t number = page.tables.size() + 1;; ++number) {
        std::string id = fmt::format("p{}-t{:02}", page.index, number);
        // Lines that a deleted table gave back still name its cells.
        const std::string prefix = fmt::format("p{}-t{}-", page.index, id);
        const auto names_it = [&](const Line& line) { return line.id.starts_with(prefix); };
        if (!find_table(page, id) && std::ranges::none_of(page.lines, names_it)) return id;
    }
}

void drop_rule_edits(Page& page, std::string_view table_id) {
    std::erase_if(page.table_rule_edits,
                  [&](const TableRuleEdit& edit) { return edit.table_id == table_id; });
}

}  // namespace

Result<NewTable> create_table_from_frame(Page& page, Point corner, Point opposite) {
    const Box frame{std::max(0.0f, std::min(corner.x, opposite.x)),
                    std::max(0.0f, std::min(corner.y, opposite.y)), std::max(corner.x, opposite.x),
                    std::max(corner.y, opposite.y)};
    if (!(frame.width() >= 20 && frame.height() >= 12))
        return fail("Khung bảng mới quá nhỏ (tối thiểu 20×12 px)");

    Table table{.id = free_table_id(page)};
    TableCell cell{.id = table.id + "-r0c0", .polygon = box_polygon(frame)};
    fill_cell_from_page_lines(cell, page.lines);
    NewTable ids{table.id, cell.id};
    table.cells.push_back(std::move(cell));
    normalize_table_grid(table);
    table.html = html_of_cells(table);
    drop_rule_edits(page, table.id);  // left over from an earlier table of this id
    page.tables.push_back(std::move(table));
    return ids;
}

Result<> delete_table_restore_lines(Page& page, std::string_view table_id) {
    const auto found = std::ranges::find(page.tables, table_id, &Table::id);
    if (found == page.tables.end()) return fail(fmt::format("Không tìm thấy bảng {}", table_id));
    const Table table = std::move(*found);
    page.tables.erase(found);
    drop_rule_edits(page, table.id);

    const std::string prefix = fmt::format("p{}-t{}-", page.index, table.id);
    for (Line& line : page.lines)
        if (line.id.starts_with(prefix) && line.kind == LineKind::CellPrint) line.kind = LineKind::Print;
    for (const TableCell& cell : table.cells) {
        const auto lies_inside = [&](const Line& line) {
            return polygon_contains(cell.polygon, polygon_center(line.polygon));
        };
        if (is_blank(cell.text) || std::ranges::any_of(page.lines, lies_inside)) continue;
        page.lines.push_back({.id = fmt::format("{}rel-{}", prefix, cell.id),
                              .polygon = cell.polygon,
                              .text = std::string(trim(cell.text)),
                              .auto_text = cell.auto_text,
                              .score = cell.score,
                              .status = cell.status});
    }
    sort_lines_into_rows(page.lines, 8);
    return {};
}

}  // namespace lumora::table
