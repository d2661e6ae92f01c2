#include "table/editing/rule_drag.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "table/editing/axis.h"
#include "table/editing/cell_merging.h"

namespace lumora::table {

std::optional<RuleDragState> begin_rule_drag(const Table& table, const TableRuleSegment& rule,
                                             float page_width, float page_height) {
    constexpr float reach = 3.75f, slack = 2, min_cell = 12;
    const bool vertical = !rule.horizontal;
    RuleDragState drag{.table_id = table.id,
                       .position = rule.position,
                       .max_position = vertical ? page_width : page_height,
                       .horizontal = rule.horizontal,
                       .on_border = rule.on_border};
    for (const TableCell& cell : table.cells) {
        const Box box = polygon_box(cell.polygon);
        const Range sides = across(box, vertical), span = along(box, vertical);
        if (!(span.end > rule.start - slack && span.start < rule.end + slack)) continue;
        const bool after = std::abs(sides.start - rule.position) <= reach;
        if (after)
            drag.max_position = std::min(drag.max_position, sides.end - min_cell);
        else if (std::abs(sides.end - rule.position) <= reach)
            drag.min_position = std::max(drag.min_position, sides.start + min_cell);
        else
            continue;
        drag.cells.push_back({cell.id, after, cell.polygon});
    }
    if (drag.cells.empty() || drag.max_position < drag.min_position) return std::nullopt;
    return drag;
}

void drag_rule_to(Table& table, const RuleDragState& drag, float position) {
    const bool vertical = !drag.horizontal;
    const float place = clamp_to(position, drag.min_position, drag.max_position);
    for (const DraggedCell& dragged : drag.cells) {
        const auto cell = std::ranges::find(table.cells, dragged.cell_id, &TableCell::id);
        if (cell == table.cells.end()) continue;
        const Box box = polygon_box(dragged.start_polygon);
        Range sides = across(box, vertical);
        (dragged.after ? sides.start : sides.end) = place;
        cell->polygon = box_polygon(box_of_ranges(sides, along(box, vertical), vertical));
    }
    normalize_table_grid(table);
}

}  // namespace lumora::table
