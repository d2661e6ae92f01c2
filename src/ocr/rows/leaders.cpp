#include "ocr/rows/leaders.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/percentile_of.h"
#include "ocr/rows/blob_index.h"

namespace lumora::ocr {
namespace {

// Whether dots run across an upright rule, or from one to the next.
bool spans_cell(const Blob& leader, const std::vector<Blob>& rules, int letter) {
    int ends = 0;
    for (const Blob& rule : rules) {
        if (rule.top > leader.bottom + letter / 2 || rule.bottom < leader.top - letter / 2) continue;
        if (rule.left > leader.left + letter / 2 && rule.right < leader.right - letter / 2) return true;
        const int from_left = std::abs(leader.left - rule.right),
                  from_right = std::abs(rule.left - leader.right);
        ends += std::min(from_left, from_right) * 4 < letter;
    }
    return ends > 1;
}

// The strokes of letters that stand on a leader or among its dots.
std::vector<Blob> strokes_on(const Blob& leader, const std::vector<Blob>& blobs, int letter) {
    std::vector<Blob> strokes;
    for (const Blob& b : blobs)
        if (b.height() * 2 > letter && b.top < leader.top && b.bottom > leader.top - letter / 2 &&
            b.left < leader.right && b.right > leader.left)
            strokes.push_back(b);
    std::ranges::stable_sort(strokes, {}, &Blob::left);
    return strokes;
}

// What is left of a leader beside a stroke or two, as in "../../....". `pieces` holds its dots.
std::vector<Blob> parts_between(const Blob& leader, std::vector<Blob> strokes,
                                const std::vector<Blob>& pieces) {
    strokes.push_back({leader.right, 0, leader.right});
    std::vector<Blob> parts;
    int left = leader.left;
    for (const Blob& stroke : strokes) {
        const int middle = (stroke.left + stroke.right) / 2;
        std::vector<Blob> dots;
        for (const Blob& b : pieces)
            if (b.top >= leader.top && b.bottom <= leader.bottom && b.left >= left && b.right <= middle + 1)
                dots.push_back(b);
        if (!dots.empty()) {
            parts.push_back(joined(dots));
            parts.back().dots = static_cast<int>(dots.size());
        }
        left = middle;
    }
    return parts;
}

// Where letters reach down into a dotted line, single dots are cut off from it. Finds them by their
// height and by the distance from one dot to the next, from the line's ends outwards.
void take_cut_off_dots(const Blob& line, std::vector<Blob>& blobs, std::vector<Blob>& taken, int letter) {
    const double pitch = static_cast<double>(line.width()) / line.dots;
    const auto belongs = [&](const Blob& b, int from) {
        const double steps = std::abs(b.left + b.right - 2 * from) / (2 * pitch);
        return b.top >= line.top - 1 && b.bottom <= line.bottom + 1 &&
               b.area * line.dots * 2 < 3 * line.area && steps * pitch < 4 * letter &&
               std::abs(steps - std::round(steps)) < 0.25;
    };
    for (const int way : {-1, 1}) {
        int from = static_cast<int>(way < 0 ? line.left + pitch / 4 : line.right - pitch / 4);
        for (;;) {
            auto next = blobs.end();
            for (auto b = blobs.begin(); b != blobs.end(); ++b)
                if (way * (b->left - from) > 0 && belongs(*b, from) &&
                    (next == blobs.end() || way * (next->left - b->left) > 0))
                    next = b;
            if (next == blobs.end()) break;
            from = (next->left + next->right) / 2;
            taken.push_back(*next);
            blobs.erase(next);
        }
    }
}

// Dust that lies in a row by chance: dots hold four times as much ink.
bool is_dust(const Blob& leader, int letter) {
    return 30 * leader.area < leader.width() * letter;
}

// Takes the chains of small pieces out of `blobs`. `find(first, is_free)` gives the one that begins with a
// piece, if any, out of those that are in no other.
template <typename Find>
std::vector<std::vector<Blob>> take_all_chains(std::vector<Blob>& blobs, Find find) {
    std::vector<int> by_left(blobs.size());
    std::iota(by_left.begin(), by_left.end(), 0);
    std::ranges::stable_sort(by_left, {}, [&](int i) { return blobs[i].left; });
    std::vector<char> gone(blobs.size());
    const auto is_free = [&](const Blob& b) { return !gone[&b - blobs.data()]; };
    std::vector<std::vector<Blob>> chains;
    for (const int first : by_left) {
        if (gone[first]) continue;
        std::vector<Blob> chain;
        for (const Blob* b : find(blobs[first], is_free)) gone[b - blobs.data()] = 1, chain.push_back(*b);
        if (!chain.empty()) chains.push_back(std::move(chain));
    }
    std::size_t index = 0;
    std::erase_if(blobs, [&](const Blob&) { return gone[index++] != 0; });
    return chains;
}

}  // namespace

Chains take_chains(std::vector<Blob>& blobs, const std::vector<Blob>& rules, int letter) {
    constexpr std::size_t least_pieces = 8;
    constexpr double near = 0.8, across_rule = 2.5;  // usual letters from one piece to the next
    const BlobIndex near_by(blobs);
    const auto is_thin = [&](const Blob& b) {
        return b.height() < 0.36 * letter && b.width() < 3.5 * letter;
    };
    const auto is_rule_between = [&](const Blob& a, const Blob& b) {
        const int slack = std::max(1, letter / 8);  // it may lean a little
        return std::ranges::any_of(rules, [&](const Blob& rule) {
            return rule.left >= a.right - slack && rule.right <= b.left + slack &&
                   rule.top < b.bottom + letter && rule.bottom > b.top - letter;
        });
    };
    const auto goes_on = [&](const Blob& a, const Blob& b) {
        return b.left >= a.right && std::abs(b.top + b.bottom - a.top - a.bottom) <= 0.12 * letter + 1 &&
               (b.left - a.right <= near * letter || is_rule_between(a, b));
    };
    // The lower dot of a colon before a leader, and that of a letter.
    const auto is_dot_of_text = [&](const Blob& dot) {
        const bool dash = dot.width() * 5 > dot.height() * 9 && dot.width() * 3 > letter;
        return !dash && near_by.any_near(dot.left, dot.top - letter, dot.right, dot.top, [&](const Blob& b) {
            return b.bottom <= dot.top && dot.top - b.bottom < letter && b.left < dot.right &&
                   dot.left < b.right;
        });
    };
    Chains found;
    const auto find = [&](const Blob& first, const auto& is_free) {
        std::vector<const Blob*> chain;
        if (!is_thin(first)) return chain;
        chain = near_by.follow(first, across_rule * letter, [&](const Blob& last, const Blob& b) {
            return is_thin(b) && is_free(b) && goes_on(last, b);
        });
        while (chain.size() >= least_pieces && is_dot_of_text(*chain.front())) chain.erase(chain.begin());
        while (chain.size() >= least_pieces && is_dot_of_text(*chain.back())) chain.pop_back();
        const int height = percentile_of(chain, 0.5, &Blob::height);
        const int width = percentile_of(chain, 0.75, &Blob::width);  // dashes may take turns with dots
        std::erase_if(chain, [&](const Blob* b) {                    // such as the dot of "ị"
            return b->height() > 1.5 * height + 1 || b->width() > 2 * width + 2;
        });
        if (chain.size() < least_pieces) chain.clear();
        return chain;
    };
    for (const std::vector<Blob>& pieces : take_all_chains(blobs, find)) {
        found.erased.insert(found.erased.end(), pieces.begin(), pieces.end());
        const int width = percentile_of(pieces, 0.5, &Blob::width);
        const int height = percentile_of(pieces, 0.5, &Blob::height);
        Blob leader = joined(pieces);
        // Dashes make a rule; what is round, or nearly so, a leader.
        if (width > 1.8 * height + 1 || spans_cell(leader, rules, letter) || is_dust(leader, letter))
            continue;
        leader.dots = static_cast<int>(pieces.size());
        found.leaders.push_back(leader);
    }
    // Dots in rows that are closer than lines of text are the screen of a picture.
    const auto is_screen = [&, all = found.leaders](const Blob& leader) {
        return std::ranges::any_of(all, [&](const Blob& other) {
            const int away = std::abs(other.top - leader.top);
            return 4 * away > letter && away < letter && other.left < leader.right &&
                   leader.left < other.right;
        });
    };
    std::erase_if(found.leaders, is_screen);
    return found;
}

Leaders free_leaders(const Chains& chains, std::vector<Blob>& blobs, int letter) {
    Leaders result;
    for (const Blob& leader : chains.leaders) {
        const std::vector<Blob> strokes = strokes_on(leader, blobs, letter);
        if (strokes.size() > 2)  // the line that words were written on
            take_cut_off_dots(leader, blobs, result.erased, letter);
        else
            std::ranges::copy(parts_between(leader, strokes, chains.erased), std::back_inserter(result.free));
    }
    return result;
}

Chains take_short_leaders(std::vector<Blob>& blobs, int letter) {
    const auto is_dot = [&](const Blob& b) {
        const int low = std::min(b.width(), b.height()), high = std::max(b.width(), b.height());
        return !b.dots && high < 0.55 * letter && high <= 1.4 * low + 1 && b.area * 2 > low * high;
    };
    // Dots of letters and colons have ink close above or below them.
    const BlobIndex near_by(blobs);
    const auto stands_alone = [&](const Blob& dot) {
        const double above = dot.top - 1.2 * letter, below = dot.bottom + 0.5 * letter;
        return !near_by.any_near(dot.left, above, dot.right, below, [&](const Blob& b) {
            return &b != &dot && b.left < dot.right && b.right > dot.left && b.bottom > above &&
                   b.top < below;
        });
    };
    const auto follows = [&](const Blob& a, const Blob& b) {
        const double pitch = (b.left + b.right - a.left - a.right) / 2.0;
        return pitch > 0.3 * letter && pitch < 1.1 * letter &&
               std::abs(a.bottom - b.bottom) <= 0.1 * letter + 1 && a.area < 2 * b.area &&
               b.area < 2 * a.area &&
               !near_by.any_near(a.right, a.top, b.left, a.bottom, [&](const Blob& other) {
                   const int middle = (other.left + other.right) / 2;  // as in "./."
                   return middle > a.right && middle < b.left && other.top < a.bottom && other.bottom > a.top;
               });
    };
    // Two specks of dust are easily alike, but seldom as large as stops and at the foot of a letter. The
    // strokes of a quotation mark have only each other.
    const auto are_stops = [&](const Blob& first, const Blob& last) {
        const double left = first.left - 1.5 * letter, right = last.right + 1.5 * letter;
        const double off = 0.12 * letter + 1;
        return std::min(first.height(), last.height()) > 0.13 * letter &&
               near_by.any_near(left, last.bottom - off, right, last.bottom + off, [&](const Blob& b) {
                   return b.height() * 2 > letter && b.height() * 2 > 3 * last.height() &&
                          std::abs(b.bottom - last.bottom) <= off && b.right > left && b.left < right;
               });
    };
    const auto find = [&](const Blob& first, const auto& is_free) {
        const auto is_part = [&](const Blob& b) { return is_free(b) && is_dot(b) && stands_alone(b); };
        std::vector<const Blob*> chain;
        if (!is_part(first)) return chain;
        chain = near_by.follow(
            first, letter, [&](const Blob& last, const Blob& b) { return is_part(b) && follows(last, b); });
        if (chain.size() < 2 || (chain.size() == 2 && !are_stops(first, *chain.back()))) chain.clear();
        return chain;
    };
    Chains found;
    for (const std::vector<Blob>& pieces : take_all_chains(blobs, find)) {
        found.erased.insert(found.erased.end(), pieces.begin(), pieces.end());
        Blob leader = joined(pieces);
        if (is_dust(leader, letter)) continue;
        leader.dots = static_cast<int>(pieces.size());
        found.leaders.push_back(leader);
    }
    return found;
}

}  // namespace lumora::ocr
