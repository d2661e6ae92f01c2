#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "document/page_entries.h"
#include "export/docx/format/model.h"

// Tables that the end of a page cut in two.
namespace lumora::docx {

// Whether the first row names the columns.
[[nodiscard]] bool first_row_is_text_header(std::span<const TableCell> cells);

struct TableContinuation {
    std::uint64_t repeated_rows = 0;  // the head, printed again on the next page
    bool splits_row = false;          // the page ended inside a row
};

// None when the first table of `next` does not go on with the last one of `previous`.
[[nodiscard]] std::optional<TableContinuation> table_continues_previous_page(
    const document::PageEntry& previous, const document::PageEntry& next);

// Puts the rows of a table behind those of the one that it continues.
void append_continued_rows(Table& table, Table continued, const TableContinuation& how);

// Begins the texts of merged cells over a page break at the top. In the middle of such a cell a
// word processor can leave blank space above a text and cut off its end.
void align_merged_cells(Table& table);

}  // namespace lumora::docx
