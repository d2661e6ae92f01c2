#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/image.h"
#include "export/docx/model.h"
#include "export/docx/sections.h"
#include "layout/page_blocks.h"
#include "table/ink_mask.h"

namespace lumora::docx {

// The page picture that cell borders and shading are read from.
struct TablePicture {
    const RgbImage& image;
    const table::InkMaskImage& mask;  // build_red_ink_mask of the image
};

// A recognised table as a table of the document: merged cells, column widths, alignment,
// borders and shading as printed, the user's own rules on top. `picture` may be null.
[[nodiscard]] Table write_docx_table(const Page& page, const layout::TableBlock& block,
                                     const TablePicture* picture);

// One width for each column; they add up to `total` when that is at least the column count.
[[nodiscard]] std::vector<std::uint32_t> compute_docx_column_widths(const lumora::Table& table,
                                                                    std::uint32_t total);

// Whether the first row names the columns.
[[nodiscard]] bool first_row_is_text_header(std::span<const TableCell> cells);

// When the first table of `next` goes on with the last one of `previous`: how many header
// rows it repeats. Else 0.
[[nodiscard]] std::uint64_t table_continues_previous_page(const PageEntry& previous, const PageEntry& next);

}  // namespace lumora::docx
