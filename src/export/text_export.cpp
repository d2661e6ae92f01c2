#include "export/text_export.h"

#include <fmt/format.h>

#include "base/file_write.h"
#include "export/page_text.h"

namespace lumora {

Result<> export_plain_text(std::span<const Page> pages, const std::filesystem::path& path) {
    std::string text;
    const auto out = std::back_inserter(text);
    for (const Page& page : pages) {
        fmt::format_to(out, "--- TRANG {} ---\n\n", page.index + 1);
        bool after_table = false;
        for (const TextPart& part : page_text(page)) {
            if (!part.table) {
                if (after_table) text += '\n';
                (text += part.line) += '\n';
                after_table = false;
                continue;
            }
            const Table& table = page.tables[*part.table];
            fmt::format_to(out, "\n[BẢNG {} ({}x{})]\n", *part.table + 1, table.rows, table.cols);
            for (const TableCell& cell : table.cells)
                fmt::format_to(out, "  [{}:{}]: {}\n", cell.row_idx + 1, cell.col_idx + 1, cell.text);
            after_table = true;
        }
        text += "\n\n";
    }
    return write_file_atomic(path, text);
}

}  // namespace lumora
