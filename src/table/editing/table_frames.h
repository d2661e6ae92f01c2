#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "store/records.h"

namespace lumora::table {

struct NewTable {
    std::string table_id;
    std::string cell_id;
};

// Adds a table of one cell over a frame that the user drew between two corners. Its text is
// that of the lines inside, which stay on the page.
[[nodiscard]] Result<NewTable> create_table_from_frame(Page& page, Point corner, Point opposite);

// Removes a table and gives its text back to the page as lines.
[[nodiscard]] Result<> delete_table_restore_lines(Page& page, std::string_view table_id);

}  // namespace lumora::table
