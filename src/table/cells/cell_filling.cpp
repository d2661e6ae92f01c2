#include "table/cells/cell_filling.h"

#include <fmt/format.h>

namespace lumora::table {

bool is_cell_ocr_eligible(const Table& table) {
    return table.source == TableSource::Ruled &&
           (table.frame == TableFrame::Grid || table.frame == TableFrame::Box);
}

void clean_auto_cell_texts(const CleanerPatterns& patterns, std::uint64_t page_index, std::span<Table> tables,
                           float threshold) {
    for (Table& table : tables) {
        for (TableCell& cell : table.cells) {
            if (cell.status != TextStatus::Auto) continue;
            Line line{.id = fmt::format("p{}-{}", page_index, cell.id),
                      .polygon = cell.polygon,
                      .text = cell.text,
                      .auto_text = cell.auto_text,
                      .score = cell.score,
                      .status = cell.status,
                      .kind = LineKind::CellPrint};
            clean_ocr_lines(patterns, line, threshold);
            cell.text = std::move(line.text);
        }
    }
}

}  // namespace lumora::table
