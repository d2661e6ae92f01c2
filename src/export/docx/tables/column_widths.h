#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "store/records.h"

namespace lumora::docx {

// One width for each column, as on the page; they add up to `total` when that is at least the
// column count.
[[nodiscard]] std::vector<std::uint32_t> compute_docx_column_widths(const lumora::Table& table,
                                                                    std::uint32_t total);

// Gives columns that are narrower than `least` what they lack, as far as others can spare it.
void widen_narrow_columns(std::span<std::uint32_t> widths, std::span<const std::uint32_t> least);

}  // namespace lumora::docx
