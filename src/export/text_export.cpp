#include "export/text_export.h"

#include <fmt/format.h>

#include "base/file_write.h"
#include "document/reading_order.h"

namespace lumora {

Result<> export_plain_text(std::span<const Page> pages, const std::filesystem::path& path,
                           const ExportProgress& progress) {
    std::string text;
    const auto out = std::back_inserter(text);
    std::size_t done = 0;
    for (const Page& page : pages) {
        if (progress) TRY(progress(done++));
        fmt::format_to(out, "--- TRANG {} ---\n\n", page.index + 1);
        for (const Line* line : document::lines_in_reading_order(page)) (text += line->text) += '\n';
        std::size_t number = 0;
        for (const Table& table : page.tables) {
            fmt::format_to(out, "\n[BẢNG {} ({}x{})]\n", ++number, table.rows, table.cols);
            for (const TableCell& cell : table.cells)
                fmt::format_to(out, "  [{}:{}]: {}\n", cell.row_idx + 1, cell.col_idx + 1, cell.text);
        }
        text += "\n\n";
    }
    if (progress) TRY(progress(done));
    return write_file_atomic(path, text);
}

}  // namespace lumora
