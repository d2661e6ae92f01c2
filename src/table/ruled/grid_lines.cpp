#include "table/ruled/grid_lines.h"

#include <algorithm>
#include <span>
#include <utility>

namespace lumora::table {
namespace {

// The position that most of the drawn length lies on.
int strongest_position(std::span<const RuleSegment> members) {
    std::pair<std::int64_t, int> best{-1, -1};
    for (auto member = members.begin(); member != members.end();) {
        const int pos = member->pos;
        std::int64_t length = 0;
        for (; member != members.end() && member->pos == pos; ++member) length += member->length();
        best = std::max(best, std::pair(length, pos));
    }
    return best.second;
}

int drawn_length(std::span<const RuleSegment> members) {
    std::vector<std::pair<int, int>> spans;
    for (const RuleSegment& m : members)
        if (m.length() > 0) spans.emplace_back(m.start, m.end);
    std::ranges::sort(spans);
    int total = 0, reached = 0;
    for (const auto& [start, end] : spans) {
        total += std::max(end - std::max(start, reached), 0);
        reached = std::max(reached, end);
    }
    return total;
}

}  // namespace

std::vector<RuleCluster> cluster_rule_positions(std::vector<RuleSegment> rules) {
    constexpr int reach = 15;
    std::ranges::stable_sort(rules, {}, &RuleSegment::pos);
    std::vector<RuleCluster> clusters;
    for (auto first = rules.begin(); first != rules.end();) {
        const auto next = std::find_if(first, rules.end(),
                                       [&](const RuleSegment& r) { return r.pos - first->pos > reach; });
        const std::span<const RuleSegment> members(first, next);
        clusters.push_back({strongest_position(members), drawn_length(members)});
        first = next;
    }
    return clusters;
}

}  // namespace lumora::table
