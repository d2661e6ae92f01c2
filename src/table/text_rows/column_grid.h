#pragma once

#include <span>
#include <vector>

#include "base/geometry.h"
#include "table/text_rows/token_rows.h"

namespace lumora::table {

// Columns first to end - 1.
struct ColumnSpan {
    std::size_t first = 0;
    std::size_t end = 0;
    [[nodiscard]] std::size_t size() const { return end - first; }
};

// The column grid of a block of rows.
struct ColumnGrid {
    std::vector<float> bounds;   // from left to right, one more than there are columns
    std::vector<float> centers;  // of the text in each column
    std::vector<float> lefts;    // where it mostly begins

    [[nodiscard]] std::size_t count() const { return centers.size(); }
    // The column that holds x; outside of all the nearest.
    [[nodiscard]] std::size_t column_at(float x) const;
    // The columns below a heading: those that it crosses, or two in whose middle it stands.
    [[nodiscard]] ColumnSpan headed_by(const Box& heading, const TokenRow& below) const;
};

// The columns of a block of rows. Empty when there are fewer than two.
[[nodiscard]] ColumnGrid find_columns(std::span<const TokenRow> block, float page_width);

}  // namespace lumora::table
