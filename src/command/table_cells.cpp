#include <algorithm>
#include <iterator>

#include "command/page_recognition.h"
#include "table/cells/cell_filling.h"
#include "table/cells/matcher.h"

namespace lumora::command {
namespace {

bool has_text(const Table& table) {
    return std::ranges::any_of(table.cells, [](const TableCell& cell) { return !cell.text.empty(); });
}

}  // namespace

void read_table_cells(const TablePage& page, PageReader& reader, std::vector<Table>& tables,
                      std::vector<Line>& lines) {
    std::vector<Line> cell_lines;
    const auto add = [&](std::vector<Line> more) { std::ranges::move(more, std::back_inserter(cell_lines)); };
    for (Table& table : tables) {
        if (!has_text(table)) {
            add(table::ocr_table_cells_parallel(reader.cells, table, page.processed, reader.engine,
                                                page.index));
            continue;
        }
        add(table::make_cell_lines(page.index, table, lines));
        if (table::is_cell_ocr_eligible(table))
            add(table::gather_cell_ocr_lines(table, page.seal_removed ? page.processed : page.oriented_raw,
                                             reader.engine, page.index));
    }
    if (page.seal_removed || !page.regions.empty())
        table::fill_cells_from_cell_ocr_lines(page.processed, &page.oriented_raw, page.regions, tables,
                                              cell_lines, page.index);
    if (tables.empty()) return;
    table::drop_lines_in_filled_cells(lines, tables);
    std::ranges::move(cell_lines, std::back_inserter(lines));
}

}  // namespace lumora::command
