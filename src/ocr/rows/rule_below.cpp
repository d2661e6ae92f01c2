#include "ocr/rows/rule_below.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace lumora::ocr {
namespace {

// From the left to the right end of a text.
struct Span {
    int left = 0, right = 0;
    [[nodiscard]] int width() const { return right - left; }
};

// Rules are drawn by hand: below a long line they stand further aside.
template <typename Other>
bool is_centered(const Other& other, const Span& line, int height) {
    return std::abs(other.left + other.right - line.left - line.right) <=
           2 * std::max(height, line.width() / 20);
}

bool share_baseline(const Row& a, const Row& b) {
    return 2 * std::abs(a.bottom - b.bottom) < a.height;
}

// A line with room for a number to be written by hand falls into several rows.
Span whole_line(const Row& piece, std::span<const Row> rows) {
    const int room = 10 * piece.height;
    Span line{piece.left, piece.right};
    for (bool grows = true; grows;) {
        grows = false;
        for (const Row& row : rows) {
            const bool is_new = row.left < line.left || row.right > line.right;
            if (!is_new || !share_baseline(piece, row) || row.left > line.right + room ||
                row.right < line.left - room)
                continue;
            line = {std::min(line.left, row.left), std::max(line.right, row.right)};
            grows = true;
        }
    }
    return line;
}

// The last line of a subject can be shorter than its rule.
int text_width(const Span& last, const Row& row, std::span<const Row> rows) {
    int width = last.width();
    for (const Row& other : rows) {
        const int step = row.bottom - other.bottom;
        if (step > 0 && step < 3 * row.height && is_centered(other, last, row.height))
            width = std::max(width, other.right - other.left);
    }
    return width;
}

bool is_part_of_table(const Blob& rule, const Rules& rules, int height) {
    const bool meets_side = std::ranges::any_of(rules.upright, [&](const Blob& side) {
        return side.left < rule.right + height && side.right > rule.left - height &&
               side.top < rule.bottom + height / 2 && side.bottom > rule.top - height / 2;
    });
    // Sums have two rules, and lines to write on follow each other.
    const bool repeats = std::ranges::any_of(rules.level, [&](const Blob& other) {
        return &other != &rule && std::abs(other.left - rule.left) < height &&
               std::abs(other.right - rule.right) < height && std::abs(other.top - rule.top) < 3 * height;
    });
    return meets_side || repeats;
}

}  // namespace

std::optional<Blob> find_rule_below(const Row& row, std::span<const Row> rows, const Rules& rules) {
    for (const Blob& rule : rules.level) {
        // An underline may touch the letters.
        if (rule.bottom <= row.bottom || rule.top - row.bottom > 2 * row.height) continue;
        const auto belongs_to = [&](const Span& line) {
            return is_centered(rule, line, row.height) &&
                   rule.width() * 10 <= text_width(line, row, rows) * 11;
        };
        if (!belongs_to({row.left, row.right}) && !belongs_to(whole_line(row, rows))) continue;
        const bool crossed_or_closer = std::ranges::any_of(rows, [&](const Row& other) {
            return !share_baseline(row, other) && other.left < rule.right && other.right > rule.left &&
                   other.bottom > row.bottom && other.bottom - other.height < rule.bottom;
        });
        if (!crossed_or_closer && !is_part_of_table(rule, rules, row.height)) return rule;
    }
    return std::nullopt;
}

}  // namespace lumora::ocr
