#include "ocr/rows/leaders.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "ocr/rows/blob_index.h"
#include "ocr/rows/dot_chains.h"

namespace lumora::ocr {
namespace {

Blob turned(const Blob& b) {
    return {b.top, b.left, b.bottom, b.right, b.area, b.seed};
}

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

}  // namespace

Chains take_chains(std::vector<Blob>& blobs, const std::vector<Blob>& rules, int letter) {
    Chains found;
    const auto erase = [&](const std::vector<Blob>& pieces) {
        found.erased.insert(found.erased.end(), pieces.begin(), pieces.end());
    };
    for (Blob& b : blobs) b = turned(b);
    for (Chain& chain : take_flat_chains(blobs, {}, {0.3 * letter, 3.5 * letter, true, false}, letter)) {
        for (Blob& b : chain.pieces) b = turned(b);
        for (Blob& b : chain.crossings) b = turned(b);
        erase(chain.pieces), erase(chain.crossings);
        Blob& rule = found.upright.emplace_back(joined(chain.pieces));
        for (const Blob& b : chain.crossings)
            rule.top = std::min(rule.top, b.top), rule.bottom = std::max(rule.bottom, b.bottom);
    }
    for (Blob& b : blobs) b = turned(b);
    std::vector<Blob> upright = rules;
    upright.insert(upright.end(), found.upright.begin(), found.upright.end());
    for (const auto& [pieces, _] :
         take_flat_chains(blobs, upright, {0.36 * letter, 3.5 * letter, false, true}, letter)) {
        erase(pieces);
        std::vector<int> widths, heights;
        for (const Blob& b : pieces) widths.push_back(b.width()), heights.push_back(b.height());
        Blob leader = joined(pieces);
        // Dashes make a rule; what is round, or nearly so, a leader.
        if (percentile(widths, 0.5) > 1.8 * percentile(heights, 0.5) + 1 ||
            spans_cell(leader, upright, letter))
            continue;
        leader.dots = static_cast<int>(pieces.size());
        found.leaders.push_back(leader);
    }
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
    std::vector<int> dots;
    for (std::size_t i = 0; i < blobs.size(); ++i)
        if (is_dot(blobs[i]) && stands_alone(blobs[i])) dots.push_back(static_cast<int>(i));
    std::ranges::stable_sort(dots, {}, [&](int i) { return blobs[i].left; });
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
    Chains found;
    std::vector<char> gone(blobs.size());
    for (std::size_t first = 0; first < dots.size(); ++first) {
        if (gone[dots[first]]) continue;
        std::vector<int> chain = {dots[first]};
        for (std::size_t next = first + 1; next < dots.size(); ++next) {
            const Blob &last = blobs[chain.back()], &b = blobs[dots[next]];
            if (b.left > last.right + letter) break;
            if (!gone[dots[next]] && follows(last, b)) chain.push_back(dots[next]);
        }
        if (chain.size() < 2 || (chain.size() == 2 && !are_stops(blobs[chain.front()], blobs[chain.back()])))
            continue;
        std::vector<Blob> pieces;
        for (const int i : chain) pieces.push_back(blobs[i]), gone[i] = 1;
        found.erased.insert(found.erased.end(), pieces.begin(), pieces.end());
        Blob& leader = found.leaders.emplace_back(joined(pieces));
        leader.dots = static_cast<int>(pieces.size());
    }
    std::size_t index = 0;
    std::erase_if(blobs, [&](const Blob&) { return gone[index++] != 0; });
    return found;
}

}  // namespace lumora::ocr
