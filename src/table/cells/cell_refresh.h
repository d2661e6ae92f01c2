#pragma once

#include <string_view>

#include "store/records.h"

// Cells and lines hold the same text twice; after an edit of one side these bring the other
// back in line. The caller saves the page.
namespace lumora::table {

// After a line changed: recomposes every cell that it belongs to. For a deleted line, give
// it as it was before.
void refresh_table_cell_texts(Page& page, const Line& changed);

// After a cell's text was edited: the first of its lines takes the text, the others go.
void replace_cell_lines_with_text(Page& page, std::string_view table_id, const TableCell& cell);

}  // namespace lumora::table
