#include "recognition/tables.h"

#include <algorithm>
#include <iterator>

#include "table/cells/broken_rules.h"
#include "table/cells/cell_filling.h"
#include "table/cells/cell_lines.h"
#include "table/cells/cell_ocr.h"
#include "table/cells/matcher.h"
#include "table/recognize.h"

namespace lumora::recognition {
namespace {

bool has_text(const Table& table) {
    return std::ranges::any_of(table.cells, [](const TableCell& cell) { return !cell.text.empty(); });
}

}  // namespace

Result<std::vector<Table>> recognize_tables(const Models& models, const TablePage& page,
                                            std::vector<Line>& lines, const Task& task) {
    std::vector<Table> tables = TRY(table::recognize_page_tables(
        models.tables(), page.processed, page.oriented_raw, page.index, lines, page.regions));
    TRY(task.go_on());
    if (tables.empty()) return tables;
    const OneOcrEngine engine = TRY(models.engine());
    table::drop_dotted_rules(lines, tables);
    std::vector<Line> cell_lines;
    const auto add = [&](std::vector<Line> more) { std::ranges::move(more, std::back_inserter(cell_lines)); };
    for (Table& table : tables) {
        if (table::is_cell_ocr_eligible(table) && has_text(table) &&
            table::has_broken_rules(page.processed, table)) {
            const RgbImage cells = table::erase_cell_sides(page.processed, table);
            for (TableCell& cell : table.cells) cell.text = cell.auto_text = {};
            add(table::ocr_table_cells(table.id, table.cells, cells, engine, page.index, task));
            continue;
        }
        if (!has_text(table)) {
            add(table::ocr_table_cells(table.id, table.cells, page.processed, engine, page.index, task));
            continue;
        }
        add(table::make_cell_lines(page.index, table, lines));
        if (table::is_cell_ocr_eligible(table))
            add(table::gather_cell_ocr_lines(table, page.seal_removed ? page.processed : page.oriented_raw,
                                             engine, page.index, task));
    }
    TRY(task.go_on());
    if (page.seal_removed || !page.regions.empty())
        table::fill_cells_from_cell_ocr_lines(page.processed, &page.oriented_raw, page.regions, tables,
                                              cell_lines, page.index);
    table::drop_lines_in_filled_cells(lines, tables);
    std::ranges::move(cell_lines, std::back_inserter(lines));
    return tables;
}

}  // namespace lumora::recognition
