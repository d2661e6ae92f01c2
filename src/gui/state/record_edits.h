#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "gui/state/history.h"
#include "store/records.h"

// Corrections of a recognised page in memory. Cells and lines keep saying the same. On failure the
// page is as it was.
namespace lumora::gui {

[[nodiscard]] Result<> edit_line_text(Page& page, std::string_view line_id, std::string text);

// The words inside are no longer known to lie where they did.
[[nodiscard]] Result<> move_line_box(Page& page, std::string_view line_id, const Polygon& polygon);

[[nodiscard]] Result<> delete_line(Page& page, std::string_view line_id);

[[nodiscard]] const Line* find_line(const Page& page, std::string_view line_id);
[[nodiscard]] const Table* find_table(const Page& page, std::string_view table_id);
[[nodiscard]] const TableCell* find_table_cell(const Page& page, std::string_view table_id,
                                               std::string_view cell_id);

// The text of a line or cell, whichever the focus names; none when the page has it no longer.
[[nodiscard]] std::optional<std::string_view> text_at(const Page& page, const EditFocus& focus);
[[nodiscard]] Result<> edit_text_at(Page& page, const EditFocus& focus, std::string text);

// The line or cell that stands in the same place on a page that was recognised anew; none when nothing
// does.
[[nodiscard]] EditFocus find_same_place(const Page& before, const EditFocus& focus, const Page& now);

}  // namespace lumora::gui
