#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/records.h"
#include "table/editing/table_rules.h"

namespace lumora::table {

// A cell that ends or begins at the dragged rule, as it was when the drag began.
struct DraggedCell {
    std::string cell_id;
    bool after = false;  // it begins at the rule: lies right of it or below
    Polygon start_polygon;
    bool operator==(const DraggedCell&) const = default;
};

struct RuleDragState {
    std::string table_id;
    std::vector<DraggedCell> cells;
    float position = 0;
    float min_position = 0;  // every cell keeps at least 12 pixels
    float max_position = 0;
    bool horizontal = false;
    bool on_border = false;
    bool operator==(const RuleDragState&) const = default;
};

// None when the rule can't be moved.
[[nodiscard]] std::optional<RuleDragState> begin_rule_drag(const Table& table, const TableRuleSegment& rule,
                                                           float page_width, float page_height);

// Puts the rule at a new place. Always starts from the cells as they were when the drag began,
// so calls don't add up.
void drag_rule_to(Table& table, const RuleDragState& drag, float position);

}  // namespace lumora::table
