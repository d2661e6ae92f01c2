#pragma once

#include <span>
#include <vector>

#include "table/text_rows/token_rows.h"

namespace lumora::table {

// The column grid of a block of rows.
struct ColumnGrid {
    std::vector<float> bounds;   // from left to right, one more than there are columns
    std::vector<float> centers;  // of the text in each column

    [[nodiscard]] std::size_t count() const { return centers.size(); }
    // The column that holds x; outside of all the nearest.
    [[nodiscard]] std::size_t column_at(float x) const;
};

// The columns of a block of rows. Empty when there are fewer than two.
[[nodiscard]] ColumnGrid find_columns(std::span<const TokenRow> block, float page_width);

}  // namespace lumora::table
