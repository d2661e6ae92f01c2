#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_source.h"
#include "store/records.h"

// What a user changes on a stored page by hand. Each call keeps lines and table cells in step,
// saves the page and gives the changed record. On an error the stored page is as it was.
namespace lumora::command {

[[nodiscard]] Result<Line> save_line_text_edit(CommandContext& context, std::string_view project_id,
                                               std::uint64_t page, std::string_view line_id,
                                               const std::string& text);

[[nodiscard]] Result<TableCell> save_table_cell_text_edit(CommandContext& context,
                                                          std::string_view project_id, std::uint64_t page,
                                                          std::string_view table_id, std::string_view cell_id,
                                                          const std::string& text);

// Moves or resizes a line. Its text then waits for a new reading, see reread_line_region_ocr.
[[nodiscard]] Result<Line> update_line_polygon(CommandContext& context, std::string_view project_id,
                                               std::uint64_t page, std::string_view line_id,
                                               const Polygon& polygon);

[[nodiscard]] Result<> delete_line_and_refresh_cells(CommandContext& context, std::string_view project_id,
                                                     std::uint64_t page, std::string_view line_id);

// The positioned text of a PDF's page; none for a picture.
[[nodiscard]] Result<std::vector<PdfTextSpan>> extract_pdf_page_text_if_pdf(CommandContext& context,
                                                                            const PageSource& source);

}  // namespace lumora::command
