#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "store/records.h"
#include "table/text_rows/column_grid.h"
#include "table/text_rows/token_rows.h"

// The cells of a table without rules, from rows of text and the columns under them.
namespace lumora::table {

struct GridCell {
    std::string text;  // trimmed
    float score = 0.95f;
    std::size_t row_span = 1;
    std::size_t col_span = 1;
};

// One place a column; nothing where the span of another cell lies.
using GridRow = std::vector<std::optional<GridCell>>;

struct Grid {
    std::vector<float> column_bounds;
    std::vector<float> row_bounds;  // one more than there are rows
    std::vector<GridRow> rows;

    [[nodiscard]] std::size_t column_count() const { return column_bounds.size() - 1; }
};

// One row of the grid for each row of text. They meet at the rules between them.
[[nodiscard]] Grid build_grid(std::span<const TokenRow> block, const ColumnGrid& columns,
                              std::span<const float> rules, float page_height);

// Joins headings that stand on several lines ("Số cuối" above "năm"). Gives the first row
// below the header, 0 without one.
std::size_t merge_header_rows(Grid& grid);

// Takes out rows in which no cell begins: the other lines of a heading.
void drop_covered_rows(Grid& grid);

[[nodiscard]] std::vector<TableCell> build_table_cells(const Grid& grid, std::string_view table_id);

}  // namespace lumora::table
