#include "ocr/rows/writing_lines.h"

#include <algorithm>
#include <cmath>

namespace lumora::ocr {
namespace {

bool is_below(const Blob& above, const Blob& rule, int letter) {
    const int down = rule.top - above.bottom;
    return down > letter && down < 5 * letter && above.left < rule.right && rule.left < above.right;
}

// Two dots above each other, and no letter to their right.
bool is_below_colon(const Blob& rule, const std::vector<Blob>& blobs, int letter) {
    return std::ranges::any_of(blobs, [&](const Blob& low) {
        const auto is_dot = [&](const Blob& b) { return std::max(b.width(), b.height()) * 2 < letter; };
        if (!is_dot(low) || !is_below(low, rule, letter)) return false;
        bool colon = false;
        for (const Blob& b : blobs) {
            colon = colon || (is_dot(b) && b.bottom < low.top && low.bottom - b.top < 1.3 * letter &&
                              std::abs(b.left + b.right - low.left - low.right) < low.width());
            if (b.left > low.right && b.top < low.bottom && b.bottom > low.top - letter) return false;
        }
        return colon;
    });
}

}  // namespace

std::vector<Blob> find_writing_lines(const Rules& rules, const std::vector<Blob>& blobs, int letter) {
    const auto is_cell_border = [&](const Blob& rule) {
        return std::ranges::any_of(rules.upright, [&](const Blob& b) {
            return b.right > rule.left - letter && b.left < rule.right + letter &&
                   b.bottom > rule.top - letter && b.top < rule.bottom + letter;
        });
    };
    // Underlines and lines that were written on.
    const auto carries_text = [&](const Blob& rule) {
        return std::ranges::any_of(blobs, [&](const Blob& b) {
            return b.height() * 2 > letter && b.bottom > rule.top - letter && b.top < rule.top &&
                   std::min(b.right, rule.right) - std::max(b.left, rule.left) > letter / 4;
        });
    };
    const auto follows_word = [&](const Blob& rule) {
        return std::ranges::any_of(blobs, [&](const Blob& b) {
            return b.height() * 2 > letter && b.height() < 4 * letter && rule.left > b.right - letter / 4 &&
                   rule.left < b.right + 2 * letter && rule.top > b.top + b.height() / 2 &&
                   rule.top < b.bottom + 0.6 * letter;
        });
    };
    std::vector<Blob> lines, level = rules.level;
    std::ranges::stable_sort(level, {}, &Blob::top);
    for (const Blob& rule : level) {
        if (is_cell_border(rule) || carries_text(rule)) continue;
        const bool goes_on =
            std::ranges::any_of(lines, [&](const Blob& line) { return is_below(line, rule, letter); });
        if (!goes_on && !follows_word(rule) && !is_below_colon(rule, blobs, letter)) continue;
        Blob& line = lines.emplace_back(rule);
        line.bottom = rule.top - letter / 10;  // nearly where the letters beside it stand
        line.top = line.bottom - std::max(1, rule.height());
        line.dots = std::max(3, static_cast<int>(std::lround(rule.width() / (1.1 * letter))));
        line.sign = '_';
    }
    return lines;
}

}  // namespace lumora::ocr
