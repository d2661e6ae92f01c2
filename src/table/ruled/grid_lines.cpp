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

}  // namespace

std::vector<int> find_grid_lines(std::vector<RuleSegment> rules) {
    constexpr int reach = 15;
    std::ranges::stable_sort(rules, {}, &RuleSegment::pos);
    std::vector<int> lines;
    for (auto first = rules.begin(); first != rules.end();) {
        const auto next = std::find_if(first, rules.end(),
                                       [&](const RuleSegment& r) { return r.pos - first->pos > reach; });
        lines.push_back(strongest_position({first, next}));
        first = next;
    }
    return lines;
}

}  // namespace lumora::table
