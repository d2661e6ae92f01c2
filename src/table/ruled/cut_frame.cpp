#include "table/ruled/cut_frame.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace lumora::table {
namespace {

using preprocess::RuleKind;
using preprocess::RuleSegment;

constexpr int shortest_rule = 48;  // no letter is as high

// Where rules run into the edges at their starts and at their ends.
struct CutRules {
    std::vector<int> starts, ends;

    // `length` and `breadth`: of the picture, along the rules and across them.
    CutRules(std::span<const RuleSegment> rules, int length, int breadth) {
        constexpr int near = 4, frame = 8;  // one that runs along an edge is the frame itself
        for (const RuleSegment& rule : rules) {
            if (rule.kind != RuleKind::Solid || rule.length() < shortest_rule || rule.pos <= frame ||
                rule.pos >= breadth - frame)
                continue;
            if (rule.start <= near) starts.push_back(rule.pos);
            if (rule.end >= length - near) ends.push_back(rule.pos);
        }
    }
    static bool is_cut(const std::vector<int>& side) { return side.size() >= 2; }

    // How far the table reaches along a cut side: from its first to its last rule, and to the edge of the
    // picture where text stands beyond them.
    template <typename PlaceOf>
    [[nodiscard]] std::pair<int, int> reach(int breadth, std::span<const Line> lines,
                                            PlaceOf place_of) const {
        int first = breadth, last = 0;
        for (const std::vector<int>* side : {&starts, &ends}) {
            if (!is_cut(*side)) continue;
            first = std::min(first, std::ranges::min(*side));
            last = std::max(last, std::ranges::max(*side));
        }
        if (first > last) return {0, breadth};
        for (const Line& line : lines) {
            const float place = place_of(polygon_center(line.polygon));
            if (place < static_cast<float>(first)) first = 0;
            if (place > static_cast<float>(last)) last = breadth;
        }
        return {first, last};
    }
};

}  // namespace

void close_cut_frame(preprocess::DrawnRules& rules, std::span<const Line> lines) {
    const int w = rules.width, h = rules.height;
    const CutRules upright(rules.vertical, h, w), level(rules.horizontal, w, h);
    const auto is_cut = CutRules::is_cut;
    const bool across = is_cut(upright.starts) || is_cut(upright.ends);
    const bool has_upright = std::ranges::any_of(
        rules.vertical, [](const RuleSegment& rule) { return rule.length() >= shortest_rule; });
    // Rows may be parted by rules alone; then there is no frame to close.
    if (!across && !(has_upright && (is_cut(level.starts) || is_cut(level.ends)))) return;
    const auto [x0, x1] = upright.reach(w, lines, [](Point p) { return p.x; });
    const auto [y0, y1] = level.reach(h, lines, [](Point p) { return p.y; });
    if (is_cut(upright.starts)) rules.horizontal.insert(rules.horizontal.begin(), {1, x0, x1});
    if (is_cut(upright.ends)) rules.horizontal.push_back({h - 2, x0, x1});
    if (is_cut(level.starts) || x0 == 0) rules.vertical.insert(rules.vertical.begin(), {1, y0, y1});
    if (is_cut(level.ends) || x1 == w) rules.vertical.push_back({w - 2, y0, y1});
}

}  // namespace lumora::table
