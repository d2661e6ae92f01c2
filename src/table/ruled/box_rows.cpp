#include "table/ruled/box_rows.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"

namespace lumora::table {
namespace {

constexpr int reach = 16;  // pixels that sides may miss a corner by

bool meet(int a, int b) {
    return std::abs(a - b) <= reach;
}

struct TextBox {
    const RuleSegment* top;
    const RuleSegment* bottom;
    const RuleSegment* left;
    const RuleSegment* right;
};

const RuleSegment* find_side(std::span<const RuleSegment> vertical, int x, const RuleSegment& top,
                             const RuleSegment& bottom) {
    const auto side = std::ranges::find_if(vertical, [&](const RuleSegment& v) {
        return meet(v.pos, x) && meet(v.start, top.pos) && meet(v.end, bottom.pos);
    });
    return side == vertical.end() ? nullptr : &*side;
}

// Whether a rule parts the inside, which makes it the frame of a table. One that sticks out on both sides is
// made of two connectors in line.
bool is_parted(const TextBox& box, const RuleGroup& rules) {
    const auto passes = [](const RuleSegment& rule, int from, int to, int start, int end) {
        return rule.pos > from + reach && rule.pos < to - reach && rule.start < end - reach &&
               rule.end > start + reach && (rule.start > start - reach || rule.end < end + reach);
    };
    const int x0 = box.left->pos, x1 = box.right->pos, y0 = box.top->pos, y1 = box.bottom->pos;
    return std::ranges::any_of(rules.horizontal, [&](const auto& r) { return passes(r, y0, y1, x0, x1); }) ||
           std::ranges::any_of(rules.vertical, [&](const auto& r) { return passes(r, x0, x1, y0, y1); });
}

bool holds_words(const TextBox& box, std::span<const Line> lines) {
    return std::ranges::any_of(lines, [&](const Line& line) {
        const Point center = polygon_center(line.polygon);
        return center.x > static_cast<float>(box.left->pos) &&
               center.x < static_cast<float>(box.right->pos) && center.y > static_cast<float>(box.top->pos) &&
               center.y < static_cast<float>(box.bottom->pos) && count_letters(line.text) >= 2;
    });
}

std::vector<TextBox> find_boxes(const RuleGroup& rules, std::span<const Line> lines) {
    std::vector<TextBox> boxes;
    for (const RuleSegment& top : rules.horizontal)
        for (const RuleSegment& bottom : rules.horizontal) {
            if (bottom.pos <= top.pos + 2 * reach || !meet(top.start, bottom.start) ||
                !meet(top.end, bottom.end))
                continue;
            const TextBox box{&top, &bottom, find_side(rules.vertical, top.start, top, bottom),
                              find_side(rules.vertical, top.end, top, bottom)};
            if (box.left && box.right && !is_parted(box, rules) && holds_words(box, lines))
                boxes.push_back(box);
        }
    return boxes;
}

}  // namespace

std::vector<RuleGroup> take_box_rows(RuleGroup& rules, std::span<const Line> lines) {
    std::vector<TextBox> boxes = find_boxes(rules, lines);
    std::vector<RuleGroup> rows;
    std::vector<const RuleSegment*> taken;
    while (!boxes.empty()) {
        const TextBox first = boxes.front();
        const auto level = std::ranges::stable_partition(boxes, [&](const TextBox& box) {
            return !meet(box.top->pos, first.top->pos) || !meet(box.bottom->pos, first.bottom->pos);
        });
        RuleGroup& row = rows.emplace_back();
        for (const TextBox& box : level) {
            row.horizontal.insert(row.horizontal.end(), {*box.top, *box.bottom});
            row.vertical.insert(row.vertical.end(), {*box.left, *box.right});
            taken.insert(taken.end(), {box.top, box.bottom, box.left, box.right});
        }
        boxes.erase(level.begin(), boxes.end());
    }
    // Boxes that only stand below each other are frames around text.
    if (std::ranges::none_of(rows, [](const RuleGroup& row) { return row.vertical.size() > 2; })) return {};
    const auto take_out = [&](std::vector<RuleSegment>& from) {
        std::vector<RuleSegment> left;
        for (const RuleSegment& rule : from)
            if (std::ranges::find(taken, &rule) == taken.end()) left.push_back(rule);
        return left;
    };
    std::vector<RuleSegment> horizontal = take_out(rules.horizontal), vertical = take_out(rules.vertical);
    rules = {std::move(horizontal), std::move(vertical)};
    return rows;
}

}  // namespace lumora::table
