#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "layout/model/blocks.h"
#include "store/records.h"

namespace lumora::docx {

// One width for each column, as on the page; they add up to `total` when that is at least the
// column count.
[[nodiscard]] std::vector<std::uint32_t> compute_docx_column_widths(const lumora::Table& table,
                                                                    std::uint32_t total);

// Of the columns that a letterhead or signatures stand in, with their padding. The motto, a name: what is one
// line on paper stays one. For that the block may stick out of the text a little, as letterheads do.
[[nodiscard]] std::vector<std::uint32_t> block_column_widths(const layout::TwoColumnBlock& block,
                                                             std::uint32_t text_width);

// On each side of such a column.
[[nodiscard]] std::uint32_t column_padding(const layout::TwoColumnBlock& block);

}  // namespace lumora::docx
