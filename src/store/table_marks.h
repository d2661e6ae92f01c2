#pragma once

#include <string>
#include <string_view>

#include "store/records.h"

// How a table was found is stored in its id, how it is framed in its HTML, as the attribute data-frame. Only
// the records' JSON (and tests) need these forms; everybody else reads Table::source and Table::frame.
namespace lumora {

// What the ids of tables that the user marked begin with.
inline constexpr std::string_view user_table_start = "manual-region-";

// The HTML of a new table: the structure of its cells, without their texts.
[[nodiscard]] std::string html_of_cells(const Table& table);

// The HTML as it is stored.
[[nodiscard]] std::string stored_table_html(const Table& table);

// Sets source and frame of a table by its id and stored HTML, and takes the attribute off the HTML.
void read_table_marks(Table& table);

}  // namespace lumora
