#pragma once

#include <span>
#include <string>
#include <vector>

#include "store/records.h"

// The rules of a table follow from the polygons of its cells. What the user drew or erased
// lies apart, in the page's rule edits, and is applied on top in their order.
namespace lumora::table {

// A rule as the cells give it.
struct TableRuleSegment {
    std::string table_id;
    float position = 0;
    float start = 0;
    float end = 0;
    float anchor = 0;         // a point along the rule: its middle, or where the pointer is
    bool horizontal = false;  // between rows
    bool on_border = false;   // part of the outer frame
    [[nodiscard]] TableRule rule() const { return {!horizontal, position, start, end}; }
    bool operator==(const TableRuleSegment&) const = default;
};

// Column boundaries first, then row boundaries, each by ascending position.
[[nodiscard]] std::vector<TableRuleSegment> derive_table_rule_segments(const Table& table);

// `edits`: all of the page; those of other tables are skipped.
[[nodiscard]] std::vector<TableRule> compute_effective_table_rules(const Table& table,
                                                                   std::span<const TableRuleEdit> edits);

// Edges that two neighbouring cells share: what can be erased as a whole.
[[nodiscard]] std::vector<TableRule> derive_rules_from_cell_edges(const Table& table);

}  // namespace lumora::table
