#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "store/records.h"

// What tells that a table at the top of a page continues one of the page before.
namespace lumora::table {

// The number that opens a row ("12.", "3)"): the text of the cell that starts in column 0.
[[nodiscard]] std::optional<std::uint64_t> parse_first_column_number(std::span<const TableCell> cells,
                                                                     std::uint64_t row);

struct HeaderCellKey {
    std::uint64_t row_idx = 0;
    std::uint64_t col_idx = 0;
    std::uint64_t row_span = 0;
    std::uint64_t col_span = 0;
    std::string text;  // single spaces, lower case
    auto operator<=>(const HeaderCellKey&) const = default;
};

// The cells that start in the first rows, in a fixed order: equal lists mean equal headers.
[[nodiscard]] std::vector<HeaderCellKey> collect_header_cells(std::span<const TableCell> cells,
                                                              std::uint64_t header_rows);

}  // namespace lumora::table
