#include "table/editing/rule_picking.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "table/editing/axis.h"

namespace lumora::table {
namespace {

struct Stroke {
    Point a;
    Point b;
};

float distance(Point a, Point b) {
    const float dx = a.x - b.x, dy = a.y - b.y;
    return std::sqrt(dx * dx + dy * dy);
}

float distance_to_stroke(Point p, const Stroke& s) {
    const float dx = s.b.x - s.a.x, dy = s.b.y - s.a.y;
    const float squared = dx * dx + dy * dy;
    if (squared <= 1e-6f) return distance(p, s.a);
    const float t = std::clamp(((p.x - s.a.x) * dx + (p.y - s.a.y) * dy) / squared, 0.0f, 1.0f);
    return distance(p, {s.a.x + t * dx, s.a.y + t * dy});
}

// Twice the area of the triangle; its sign tells on which side of the stroke the point lies.
float side_of(const Stroke& s, Point p) {
    return (s.b.x - s.a.x) * (p.y - s.a.y) - (s.b.y - s.a.y) * (p.x - s.a.x);
}

bool cross_properly(const Stroke& s, const Stroke& t) {
    const auto opposite = [](float a, float b) { return (a > 0 && b < 0) || (a < 0 && b > 0); };
    return opposite(side_of(s, t.a), side_of(s, t.b)) && opposite(side_of(t, s.a), side_of(t, s.b));
}

float distance_between(const Stroke& s, const Stroke& t) {
    if (cross_properly(s, t)) return 0;
    return std::min({distance_to_stroke(s.a, t), distance_to_stroke(s.b, t), distance_to_stroke(t.a, s),
                     distance_to_stroke(t.b, s)});
}

Stroke stroke_of(const TableRule& rule) {
    return rule.vertical ? Stroke{{rule.position, rule.start}, {rule.position, rule.end}}
                         : Stroke{{rule.start, rule.position}, {rule.end, rule.position}};
}

// The edge of a cell next to `position`, or `position` itself.
float snap_to_cell_edge(const Table& table, float position, Range frame, bool vertical, float tolerance) {
    constexpr float frame_margin = 4;
    float best = position, best_distance = std::numeric_limits<float>::infinity();
    for (const TableCell& cell : table.cells) {
        const Range sides = across(polygon_box(cell.polygon), vertical);
        for (const float edge : {sides.start, sides.end}) {
            const float away = std::abs(edge - position);
            const bool inside = edge > frame.start + frame_margin && edge < frame.end - frame_margin;
            if (inside && away <= tolerance && away < best_distance) {
                best = edge;
                best_distance = away;
            }
        }
    }
    return best;
}

}  // namespace

std::optional<TableRule> find_nearest_rule(std::span<const TableRule> rules, Point point,
                                           float max_distance) {
    std::optional<TableRule> nearest;
    float shortest = std::numeric_limits<float>::infinity();
    for (const TableRule& rule : rules) {
        const float away = distance_to_stroke(point, stroke_of(rule));
        if (away <= max_distance && away < shortest) {
            nearest = rule;
            shortest = away;
        }
    }
    return nearest;
}

std::vector<TableRule> pick_rules_at_point_or_drag(std::span<const TableRule> rules, Point from, Point to,
                                                   float tolerance) {
    constexpr float longest_click = 2.5f;
    std::vector<TableRule> picked;
    if (distance(from, to) <= longest_click) {
        if (const auto rule = find_nearest_rule(rules, to, tolerance)) picked.push_back(*rule);
        return picked;
    }
    for (const TableRule& rule : rules)
        if (distance_between(stroke_of(rule), {from, to}) <= tolerance) picked.push_back(rule);
    return picked;
}

std::optional<TableRuleSegment> find_rule_at_point_in_tables(std::span<const Table> tables, Point point,
                                                             float tolerance) {
    std::optional<TableRuleSegment> best;
    float best_distance = 0;
    for (const Table& table : tables)
        for (TableRuleSegment& segment : derive_table_rule_segments(table)) {
            const bool vertical = !segment.horizontal;
            const float away = std::abs(across(point, vertical) - segment.position);
            const float place = along(point, vertical);
            const bool hit =
                away <= tolerance && place >= segment.start - tolerance && place <= segment.end + tolerance;
            const bool better =
                !best || (segment.on_border == best->on_border ? away < best_distance : !segment.on_border);
            if (!hit || !better) continue;
            segment.anchor = clamp_to(place, segment.start, segment.end);
            best = std::move(segment);
            best_distance = away;
        }
    return best;
}

std::optional<TableRule> snap_drawn_segment_to_table(const Table& table, Point from, Point to,
                                                     float tolerance) {
    constexpr float min_stroke = 3, cell_margin = 8, min_rule = 6;
    if (!(distance(from, to) >= min_stroke) || table.cells.empty()) return std::nullopt;
    const bool vertical = std::abs(to.y - from.y) > std::abs(to.x - from.x);
    const Box box = polygon_box(table.polygon);
    const Range frame = across(box, vertical), length = along(box, vertical);
    if (frame.length() < 2 * cell_margin) return std::nullopt;

    const float drawn = (across(from, vertical) + across(to, vertical)) / 2;
    const float position = clamp_to(snap_to_cell_edge(table, drawn, frame, vertical, tolerance),
                                    frame.start + cell_margin, frame.end - cell_margin);
    const auto [low, high] = std::minmax({along(from, vertical), along(to, vertical)});
    const Range reach{clamp_to(low, length.start, length.end) - 1,
                      clamp_to(high, length.start, length.end) + 1};

    constexpr float infinity = std::numeric_limits<float>::infinity();
    Range rule{infinity, -infinity};
    for (const TableCell& cell : table.cells) {
        const Box cell_box = polygon_box(cell.polygon);
        const Range sides = across(cell_box, vertical), span = along(cell_box, vertical);
        const bool crossed = sides.start + cell_margin <= position && position <= sides.end - cell_margin &&
                             span.end >= reach.start && span.start <= reach.end;
        if (!crossed) continue;
        rule.start = std::min(rule.start, span.start);
        rule.end = std::max(rule.end, span.end);
    }
    if (!(rule.length() >= min_rule)) return std::nullopt;
    return TableRule{vertical, position, rule.start, rule.end};
}

}  // namespace lumora::table
