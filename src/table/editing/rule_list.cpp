#include "table/editing/rule_list.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace lumora::table {
namespace {

void add_segment(std::vector<TableRule>& rules, const TableRule& segment) {
    constexpr float touching = 0.1f;
    std::vector<TableRule> sorted = std::move(rules);
    sorted.push_back(segment);
    std::ranges::stable_sort(sorted, TotalOrder{}, &TableRule::start);
    rules.clear();
    for (const TableRule& rule : sorted) {
        const auto home = std::find_if(rules.rbegin(), rules.rend(), [&](const TableRule& r) {
            return same_track(r, rule) && r.end + touching >= rule.start;
        });
        if (home == rules.rend())
            rules.push_back(rule);
        else
            home->end = std::max(home->end, rule.end);
    }
}

void cut_segment(std::vector<TableRule>& rules, const TableRule& segment) {
    std::vector<TableRule> remainders;
    std::erase_if(rules, [&](const TableRule& rule) {
        if (!same_track(rule, segment) || rule.end <= segment.start || rule.start >= segment.end)
            return false;
        if (rule.start < segment.start)
            remainders.push_back({rule.vertical, rule.position, rule.start, segment.start});
        if (rule.end > segment.end)
            remainders.push_back({rule.vertical, rule.position, segment.end, rule.end});
        return true;
    });
    rules.insert(rules.end(), remainders.begin(), remainders.end());
}

}  // namespace

bool same_track(const TableRule& a, const TableRule& b) {
    return a.vertical == b.vertical && std::abs(a.position - b.position) <= same_rule_distance;
}

void merge_rule_segment(std::vector<TableRule>& rules, const TableRule& segment, bool erase) {
    const bool valid = std::isfinite(segment.position) && std::isfinite(segment.start) &&
                       std::isfinite(segment.end) && segment.start < segment.end;
    if (!valid) return;
    if (erase)
        cut_segment(rules, segment);
    else
        add_segment(rules, segment);
}

}  // namespace lumora::table
