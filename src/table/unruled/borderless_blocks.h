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
    std::size_t amounts = 0;  // tokens with an amount in them
    bool separated = false;   // two neighbouring pieces stand apart
    bool one_text = false;    // no gap is wider than those between words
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

class BlockFinder {
  public:
    BlockFinder(std::span<const RowTraits> rows, float text_height, float page_width,
                std::span<const Box> rules);

    // Runs of separated rows, top to bottom. Each may hold one table.
    [[nodiscard]] std::vector<RowRange> find_groups() const;

    // The rows of the table that the group shows: without signatures below it, with wrapped
    // labels and with the header above. `limits` are the rows that it may grow over.
    [[nodiscard]] std::optional<RowRange> shape_block(RowRange group, RowRange limits) const;

  private:
    struct Limits {
        float wide_gap;     // between the rows of one table
        float early_gap;    // as long as no values were seen
        float near_gap;     // between near neighbours
        float climb_gap;    // up to the header
        float rule_length;  // shortest rule that holds rows together
    };

    [[nodiscard]] bool joins_group(std::size_t previous, std::size_t next, bool group_has_value) const;
    [[nodiscard]] bool breaks_group(std::size_t row, std::size_t previous, std::size_t next, bool near,
                                    bool group_has_value) const;
    [[nodiscard]] bool is_label_above(std::size_t row, std::size_t next) const;
    [[nodiscard]] bool has_rule_between(float top, float bottom) const;
    [[nodiscard]] std::size_t cut_signatures(RowRange group) const;
    [[nodiscard]] bool continues_label(std::size_t row, bool group_has_value) const;
    [[nodiscard]] std::size_t climb_header(std::size_t first, std::size_t lowest) const;
    [[nodiscard]] bool has_value(std::size_t first, std::size_t end) const;

    std::span<const RowTraits> rows_;
    std::span<const Box> rules_;
    float text_height_;
    float page_width_;
    Limits limits_;
};

}  // namespace lumora::table
