#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "table/text_rows/token_rows.h"

// Where on a page tables without rules may lie: runs of rows whose pieces stand apart.
namespace lumora::table {

// What the search asks of a row again and again.
struct RowTraits {
    Box box;
    std::string text;
    std::string folded_text;
    std::size_t tokens = 0;
    bool separated = false;  // two neighbouring pieces stand apart
    bool one_text = false;   // no gap is wider than those between words
    bool value = false;
    bool header_like = false;
    bool signature = false;
};

[[nodiscard]] std::vector<RowTraits> describe_rows(std::span<const TokenRow> rows);

// Rows first to end - 1.
struct RowRange {
    std::size_t first = 0;
    std::size_t end = 0;
    [[nodiscard]] std::size_t size() const { return end - first; }
};

// What tells which rows belong together.
struct PageRows {
    std::span<const RowTraits> rows;  // from top to bottom
    float text_height = 0;
    float page_width = 0;
    std::span<const Box> rules = {};  // level ones
    std::span<const Box> heads = {};  // dark bands: a table begins there
};

// Runs of separated rows, top to bottom. Each may hold one table.
[[nodiscard]] std::vector<RowRange> find_row_groups(const PageRows& page);

// The rows of the table that the group shows: without signatures below it, with wrapped
// labels and with the header above. `limits` are the rows that it may grow over.
[[nodiscard]] std::optional<RowRange> shape_block(const PageRows& page, RowRange group, RowRange limits);

}  // namespace lumora::table
