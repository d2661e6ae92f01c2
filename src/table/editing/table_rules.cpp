#include "table/editing/table_rules.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "table/editing/axis.h"
#include "table/editing/rule_list.h"

namespace lumora::table {
namespace {

// Edges at nearly the same position.
struct EdgeGroup {
    float position;
    std::vector<Range> spans;
};

std::vector<EdgeGroup> group_edges(const Table& table, bool vertical) {
    std::vector<std::pair<float, Range>> edges;
    for (const TableCell& cell : table.cells) {
        const Box box = polygon_box(cell.polygon);
        const Range sides = across(box, vertical);
        edges.emplace_back(sides.start, along(box, vertical));
        edges.emplace_back(sides.end, along(box, vertical));
    }
    std::ranges::stable_sort(edges, TotalOrder{}, [](const auto& edge) { return edge.first; });
    std::vector<EdgeGroup> groups;
    for (const auto& [position, span] : edges) {
        if (groups.empty() || !(std::abs(position - groups.back().position) <= same_rule_distance))
            groups.push_back({position, {}});
        else
            groups.back().position = (position + groups.back().position) / 2;
        groups.back().spans.push_back(span);
    }
    return groups;
}

std::vector<Range> join_spans(std::vector<Range> spans) {
    constexpr float max_gap = 3;
    std::ranges::stable_sort(spans, TotalOrder{}, &Range::start);
    std::vector<Range> joined;
    for (const Range& span : spans) {
        if (!joined.empty() && joined.back().end + max_gap >= span.start)
            joined.back().end = std::max(joined.back().end, span.end);
        else
            joined.push_back(span);
    }
    return joined;
}

// The rule between a cell that ends and one that begins there, either way round.
std::optional<TableRule> shared_edge(const Box& a, const Box& b, bool vertical) {
    constexpr float min_length = 4;
    const Range first = across(a, vertical), second = across(b, vertical);
    float position = 0;
    if (std::abs(first.end - second.start) <= same_rule_distance)
        position = (first.end + second.start) / 2;
    else if (std::abs(second.end - first.start) <= same_rule_distance)
        position = (first.start + second.end) / 2;
    else
        return std::nullopt;
    const Range span_a = along(a, vertical), span_b = along(b, vertical);
    if (!(overlap(span_a, span_b) > min_length)) return std::nullopt;
    return TableRule{vertical, position, std::max(span_a.start, span_b.start),
                     std::min(span_a.end, span_b.end)};
}

}  // namespace

std::vector<TableRuleSegment> derive_table_rule_segments(const Table& table) {
    constexpr float border_reach = 3.75f;
    std::vector<TableRuleSegment> segments;
    for (const bool vertical : {true, false}) {
        const Range frame = across(polygon_box(table.polygon), vertical);
        for (EdgeGroup& group : group_edges(table, vertical)) {
            const bool on_border = std::abs(group.position - frame.start) <= border_reach ||
                                   std::abs(group.position - frame.end) <= border_reach;
            for (const Range& span : join_spans(std::move(group.spans)))
                segments.push_back({table.id, group.position, span.start, span.end,
                                    (span.start + span.end) / 2, !vertical, on_border});
        }
    }
    return segments;
}

std::vector<TableRule> compute_effective_table_rules(const Table& table,
                                                     std::span<const TableRuleEdit> edits) {
    std::vector<TableRule> rules;
    for (const TableRuleSegment& segment : derive_table_rule_segments(table)) rules.push_back(segment.rule());
    for (const TableRuleEdit& edit : edits)
        if (edit.table_id == table.id) merge_rule_segment(rules, edit.rule, edit.erase);
    return rules;
}

std::vector<TableRule> derive_rules_from_cell_edges(const Table& table) {
    std::vector<Box> boxes;
    for (const TableCell& cell : table.cells) boxes.push_back(polygon_box(cell.polygon));
    std::vector<TableRule> rules;
    for (std::size_t i = 0; i < boxes.size(); ++i)
        for (std::size_t j = i + 1; j < boxes.size(); ++j)
            for (const bool vertical : {true, false})
                if (const auto rule = shared_edge(boxes[i], boxes[j], vertical)) rules.push_back(*rule);
    return rules;
}

}  // namespace lumora::table
