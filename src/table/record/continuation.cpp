#include "table/record/continuation.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::table {

std::optional<std::uint64_t> parse_first_column_number(std::span<const TableCell> cells, std::uint64_t row) {
    const auto cell =
        std::ranges::find_if(cells, [&](const TableCell& c) { return c.row_idx == row && c.col_idx == 0; });
    if (cell == cells.end()) return std::nullopt;
    std::string_view text = trim(cell->text);
    text = text.substr(0, text.find_last_not_of(".)") + 1);
    return parse_unsigned(text);
}

std::vector<HeaderCellKey> collect_header_cells(std::span<const TableCell> cells, std::uint64_t header_rows) {
    std::vector<HeaderCellKey> keys;
    for (const TableCell& c : cells)
        if (c.row_idx < header_rows)
            keys.push_back(
                {c.row_idx, c.col_idx, c.row_span, c.col_span, to_lower(join(split_words(c.text), " "))});
    std::ranges::sort(keys);
    return keys;
}

}  // namespace lumora::table
