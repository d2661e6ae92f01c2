#include "command/page_edits.h"

#include <fmt/format.h>

#include <algorithm>

#include "command/find_line.h"
#include "store/line_flags.h"
#include "table/cells/cell_refresh.h"

namespace lumora::command {

Result<Line> save_line_text_edit(CommandContext& context, std::string_view project_id, std::uint64_t page,
                                 std::string_view line_id, const std::string& text) {
    Line changed;
    const auto edit = [&](Page& stored) -> Result<> {
        Line& line = *TRY(find_line(stored, line_id));
        line.text = text;
        line.status = "edited";
        changed = line;
        table::refresh_table_cell_texts(stored, changed);
        return {};
    };
    TRY(context.store->update_page(project_id, page, edit));
    return changed;
}

Result<TableCell> save_table_cell_text_edit(CommandContext& context, std::string_view project_id,
                                            std::uint64_t page, std::string_view table_id,
                                            std::string_view cell_id, const std::string& text) {
    TableCell changed;
    const auto edit = [&](Page& stored) -> Result<> {
        for (Table& table : stored.tables) {
            if (table.id != table_id) continue;
            const auto cell = std::ranges::find(table.cells, cell_id, &TableCell::id);
            if (cell == table.cells.end()) continue;
            cell->text = text;
            cell->status = "edited";
            cell->score = 1;
            changed = *cell;
            table::replace_cell_lines_with_text(stored, table_id, changed);
            return {};
        }
        return fail(fmt::format("Không tìm thấy ô {} của bảng {}", cell_id, table_id));
    };
    TRY(context.store->update_page(project_id, page, edit));
    return changed;
}

Result<Line> update_line_polygon(CommandContext& context, std::string_view project_id, std::uint64_t page,
                                 std::string_view line_id, const Polygon& polygon) {
    Line changed;
    const auto edit = [&](Page& stored) -> Result<> {
        Line& line = *TRY(find_line(stored, line_id));
        if (line.polygon != polygon) {
            add_flag(line, flag::ocr_region_changed);
            add_flag(line, flag::word_spans_stale);
        }
        line.polygon = polygon;
        changed = line;
        return {};
    };
    TRY(context.store->update_page(project_id, page, edit));
    return changed;
}

Result<> delete_line_and_refresh_cells(CommandContext& context, std::string_view project_id,
                                       std::uint64_t page, std::string_view line_id) {
    const auto edit = [&](Page& stored) -> Result<> {
        const Line removed = *TRY(find_line(stored, line_id));
        std::erase_if(stored.lines, [&](const Line& line) { return line.id == line_id; });
        table::refresh_table_cell_texts(stored, removed);
        return {};
    };
    TRY(context.store->update_page(project_id, page, edit));
    return {};
}

Result<std::vector<PdfTextSpan>> extract_pdf_page_text_if_pdf(CommandContext& context,
                                                              const PageSource& source) {
    if (!source.is_pdf_page) return {};
    return context.pdf.extract_pdf_page_text(source.path, static_cast<std::uint32_t>(source.page_index));
}

}  // namespace lumora::command
