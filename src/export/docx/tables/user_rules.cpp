#include "export/docx/tables/user_rules.h"

#include <algorithm>
#include <cmath>

#include "table/editing/table_rules.h"

namespace lumora::docx {
namespace {

constexpr float reach = 2.5f;
constexpr float slack = 0.1f;

bool on_line(const TableRule& rule, bool vertical, float position) {
    return rule.vertical == vertical && std::abs(rule.position - position) <= reach;
}

}  // namespace

UserRules::UserRules(const Page& page, const lumora::Table& table) {
    std::ranges::copy_if(page.table_rule_edits, std::back_inserter(edits_),
                         [&](const TableRuleEdit& edit) { return edit.table_id == table.id; });
    if (!edits_.empty()) effective_ = table::compute_effective_table_rules(table, edits_);
}

void UserRules::apply(const TableCell& cell, bool has_top, bool has_bottom, Sides& sides) const {
    if (edits_.empty()) return;
    const Box box = polygon_box(cell.polygon);
    if (has_top) apply_to_side(false, box.y0, box.x0, box.x1, sides.top);
    if (has_bottom) apply_to_side(false, box.y1, box.x0, box.x1, sides.bottom);
    apply_to_side(true, box.x0, box.y0, box.y1, sides.left);
    apply_to_side(true, box.x1, box.y0, box.y1, sides.right);
}

void UserRules::apply_to_side(bool vertical, float position, float start, float end,
                              std::optional<Border>& border) const {
    const auto overlaps = [&](const TableRule& rule) {
        return on_line(rule, vertical, position) && rule.end > start + slack && rule.start < end - slack;
    };
    const auto covers = [&](const TableRule& rule) {
        return on_line(rule, vertical, position) && rule.start <= start + slack && rule.end >= end - slack;
    };
    const auto touches = [&](const TableRuleEdit& edit) { return overlaps(edit.rule); };
    if (std::ranges::none_of(edits_, touches)) return;
    if (std::ranges::none_of(effective_, overlaps)) {
        border = Border{};
    } else if (std::ranges::any_of(effective_, covers) &&
               std::ranges::any_of(edits_,
                                   [&](const TableRuleEdit& edit) { return !edit.erase && touches(edit); })) {
        border = Border{"single", 4, "000000"};
    }
}

}  // namespace lumora::docx
