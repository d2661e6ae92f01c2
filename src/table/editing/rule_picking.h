#pragma once

#include <optional>
#include <span>
#include <vector>

#include "store/records.h"
#include "table/editing/table_rules.h"

// Which rule the pointer means. All distances are page pixels.
namespace lumora::table {

[[nodiscard]] std::optional<TableRule> find_nearest_rule(std::span<const TableRule> rules, Point point,
                                                         float max_distance);

// The rule under a click, or all that a drag touches.
[[nodiscard]] std::vector<TableRule> pick_rules_at_point_or_drag(std::span<const TableRule> rules, Point from,
                                                                 Point to, float tolerance);

// Rules inside a table win over its frame. Edits of rules are not looked at.
[[nodiscard]] std::optional<TableRuleSegment> find_rule_at_point_in_tables(std::span<const Table> tables,
                                                                           Point point, float tolerance);

// The rule that a freehand stroke stands for: it runs over the whole length of the cells that
// the stroke crosses, and snaps to an edge of a cell within `tolerance`.
[[nodiscard]] std::optional<TableRule> snap_drawn_segment_to_table(const Table& table, Point from, Point to,
                                                                   float tolerance);

}  // namespace lumora::table
