#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "table/ruled/horizontal_rule.h"
#include "table/unruled/borderless_rows.h"

namespace lumora::table {

// The rows of a list as the table has them, whatever number of lines each one takes.
struct NumberedRows {
    std::vector<TokenRow> rows;
    std::size_t header_rows = 0;  // 0 or 1
};

// Lists begin each row with its number or its date. What stands on the lines around it belongs to
// it: up to the rule or the wider gap between two rows. Rows between drawn rules that were left
// empty hold one token without text.
//
// `page_rows` are all rows of text, `first` and `end` those of the table; lines right below that go
// on with the last row are taken in. None for other tables.
[[nodiscard]] std::optional<NumberedRows> join_numbered_rows(std::span<const TokenRow> page_rows,
                                                             std::size_t first, std::size_t end,
                                                             std::span<const HorizontalRuleSpan> rules);

}  // namespace lumora::table
