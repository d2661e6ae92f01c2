#include "ocr/rule_below.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace lumora::ocr {
namespace {

int width_of(const Row& row) {
    return row.right - row.left;
}

// Twice the distance between the middles of what reaches from left to right.
template <typename A, typename B>
int off_center(const A& a, const B& b) {
    return std::abs(a.left + a.right - b.left - b.right);
}

// The last line of a subject can be shorter than its rule.
int text_width(const Row& last, std::span<const Row> rows) {
    int width = width_of(last);
    for (const Row& row : rows) {
        const int step = last.bottom - row.bottom;
        if (step > 0 && step < 3 * last.height && off_center(row, last) < 2 * last.height)
            width = std::max(width, width_of(row));
    }
    return width;
}

bool is_part_of_table(const Blob& rule, const Rules& rules, int height) {
    const bool meets_side = std::ranges::any_of(rules.upright, [&](const Blob& side) {
        return side.left < rule.right + height && side.right > rule.left - height &&
               side.top < rule.bottom + height / 2 && side.bottom > rule.top - height / 2;
    });
    // Sums have two rules, and empty lines to write on follow each other.
    const bool repeats = std::ranges::any_of(rules.level, [&](const Blob& other) {
        return &other != &rule && other.left < rule.right && other.right > rule.left &&
               std::abs(other.top - rule.top) < 3 * height;
    });
    return meets_side || repeats;
}

}  // namespace

std::optional<Blob> find_rule_below(const Row& row, std::span<const Row> rows, const Rules& rules) {
    for (const Blob& rule : rules.level) {
        const int gap = rule.top - row.bottom;
        if (gap * 10 < row.height || gap > 2 * row.height || off_center(rule, row) > 2 * row.height) continue;
        if (rule.width() * 10 > text_width(row, rows) * 11) continue;
        const bool crossed_or_closer = std::ranges::any_of(rows, [&](const Row& other) {
            return &other != &row && other.left < rule.right && other.right > rule.left &&
                   other.bottom > row.bottom && other.bottom - other.height < rule.bottom;
        });
        if (!crossed_or_closer && !is_part_of_table(rule, rules, row.height)) return rule;
    }
    return std::nullopt;
}

}  // namespace lumora::ocr
