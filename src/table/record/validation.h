#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "store/records.h"

namespace lumora::table {

struct TableVerdict {
    std::string_view reason;  // one word for the log
    std::uint32_t score = 0;  // 0 to 100: how sure it is that the candidate is a data table
    bool accepted = false;
};

// Judges a found grid by the texts in its cells and by the regions of the page: frames
// around a paragraph, options of an exam, letterheads and running text in two columns
// look like tables and are none.
//
// `wired` is true for a grid of drawn rules, false for one that was inferred from where
// the text stands. `regions` may be empty.
[[nodiscard]] TableVerdict validate_table_candidate(const Table& table, bool wired,
                                                    std::span<const LayoutRegion> regions);

// The same, with a word to the log about those that are turned down.
[[nodiscard]] bool is_accepted_candidate(const Table& table, std::uint64_t page_index,
                                         std::span<const LayoutRegion> regions);

// A number, amount, date, code or unit of a data column.
[[nodiscard]] bool is_data_value_text(std::string_view text);

}  // namespace lumora::table
