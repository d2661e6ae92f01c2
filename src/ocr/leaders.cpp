#include "ocr/leaders.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "base/numbers.h"
#include "ocr/blob_index.h"

namespace lumora::ocr {
namespace {

constexpr std::size_t least_pieces = 8;  // of a long one; see take_short_leaders() for "..."

Blob joined(const std::vector<Blob>& pieces) {
    Blob all = pieces.front();
    all.area = 0;
    for (const Blob& b : pieces) {
        all.left = std::min(all.left, b.left), all.right = std::max(all.right, b.right);
        all.top = std::min(all.top, b.top), all.bottom = std::max(all.bottom, b.bottom);
        all.area += b.area;
    }
    return all;
}

Blob turned(const Blob& b) {
    return {b.top, b.left, b.bottom, b.right, b.area, b.seed};
}

struct Chain {
    std::vector<Blob> pieces;
    std::vector<Blob> crossings;  // where a dash has grown together with one that runs across it
};

bool is_dash(const Blob& b) {
    return b.width() * 5 > b.height() * 9;
}

// Whether a piece is made of a thin stroke along the chain and one across it.
bool is_crossing(const Blob& b, const Blob& piece, int letter) {
    const int axis = (piece.top + piece.bottom) / 2;
    return b.top <= axis && axis < b.bottom && std::max(b.width(), b.height()) < 4 * letter &&
           b.area * 2 < 3 * (piece.height() + 1) * (b.width() + b.height());
}

// How far the middles of two pieces on one level may lie apart, doubled.
double level_slack(int letter) {
    return 0.12 * letter + 1;
}

// The pieces that chains are made of, from left to right, once for each stripe of the page that they
// touch: whoever follows a chain need not look at the rest.
class Stripes {
  public:
    Stripes(const std::vector<Blob>& blobs, const std::vector<int>& by_left, int letter) : blobs_(blobs) {
        const int slack = static_cast<int>(level_slack(letter)) + 1;
        for (const int i : by_left)
            for (std::size_t s = place(blobs[i].top - slack); s <= place(blobs[i].bottom + slack); ++s) {
                if (s >= stripes_.size()) stripes_.resize(s + 1);
                stripes_[s].push_back(i);
            }
    }
    // Those at the level of `piece` and not left of `from`.
    [[nodiscard]] std::span<const int> beside(const Blob& piece, int from) const {
        const std::vector<int>& stripe = stripes_[place((piece.top + piece.bottom) / 2)];
        return {std::ranges::lower_bound(stripe, from, {}, [&](int i) { return blobs_[i].left; }),
                stripe.end()};
    }

  private:
    static std::size_t place(int y) { return static_cast<std::size_t>(std::max(y, 0)) / 8; }

    const std::vector<Blob>& blobs_;
    std::vector<std::vector<int>> stripes_;
};

// Finds the chain that begins with a piece, as places in `blobs`.
std::vector<int> follow_chain(const std::vector<Blob>& blobs, const Stripes& stripes, int first,
                              const std::vector<char>& thin, const std::vector<char>& gone,
                              const std::vector<Blob>& rules, int letter) {
    const double near = 0.8 * letter, across_rule = 2.5 * letter;
    const int slack = std::max(1, letter / 8);  // a rule may lean a little
    std::vector<int> chain = {first};
    const Blob* last = &blobs[chain.front()];  // that is no crossing
    bool dashed = is_dash(*last);
    std::span<const int> ahead = stripes.beside(*last, last->right);
    while (!ahead.empty()) {
        const int i = ahead.front();
        ahead = ahead.subspan(1);
        const Blob &a = blobs[chain.back()], &b = blobs[i];
        const int gap = b.left - a.right;
        if (gap > (rules.empty() ? near : across_rule)) break;
        if (gone[i] || gap < 0) continue;
        if (gap > near && std::ranges::none_of(rules, [&](const Blob& rule) {
                return rule.left >= a.right - slack && rule.right <= b.left + slack &&
                       rule.top < b.bottom + letter && rule.bottom > b.top - letter;
            }))
            continue;
        const bool level = std::abs(b.top + b.bottom - last->top - last->bottom) <= level_slack(letter);
        if (thin[i] ? !level : !dashed || !is_crossing(b, *last, letter)) continue;
        chain.push_back(i);
        if (thin[i]) last = &b, dashed = dashed || is_dash(b);
        ahead = stripes.beside(*last, b.right);
    }
    return chain;
}

struct ChainSearch {
    double thickness = 0, length = 0;  // a piece has less
    bool with_crossings = false;
    bool after_text = false;  // its ends may be dots of a colon or letter
};

// Chains of small pieces at one height, each close to the one before it or parted from it by one
// of the `rules`. They leave `blobs`.
std::vector<Chain> take_flat_chains(std::vector<Blob>& blobs, const std::vector<Blob>& rules,
                                    const ChainSearch& search, int letter) {
    std::vector<int> candidates;
    std::vector<char> thin(blobs.size()), gone(blobs.size());
    for (std::size_t i = 0; i < blobs.size(); ++i) {
        thin[i] = blobs[i].height() < search.thickness && blobs[i].width() < search.length;
        if (thin[i] || (search.with_crossings && blobs[i].height() < 4 * letter))
            candidates.push_back(static_cast<int>(i));
    }
    std::ranges::stable_sort(candidates, {}, [&](int i) { return blobs[i].left; });
    // The lower dot of a colon before a leader, and that of a letter.
    const BlobIndex near_by(blobs);
    const auto has_partner = [&](int i) {
        const Blob& dot = blobs[i];
        return search.after_text && !(is_dash(dot) && dot.width() * 3 > letter) &&
               near_by.any_near(dot.left, dot.top - letter, dot.right, dot.top, [&](const Blob& b) {
                   return b.bottom <= dot.top && dot.top - b.bottom < letter && b.left < dot.right &&
                          dot.left < b.right;
               });
    };
    const Stripes stripes(blobs, candidates, letter);
    std::vector<Chain> chains;
    for (const int first : candidates) {
        if (gone[first] || !thin[first]) continue;
        std::vector<int> chain = follow_chain(blobs, stripes, first, thin, gone, rules, letter);
        while (chain.size() >= least_pieces && has_partner(chain.front())) chain.erase(chain.begin());
        while (chain.size() >= least_pieces && has_partner(chain.back())) chain.pop_back();
        if (chain.size() < least_pieces) continue;
        std::vector<int> heights, widths;
        for (const int i : chain)
            if (thin[i]) heights.push_back(blobs[i].height()), widths.push_back(blobs[i].width());
        const int height = percentile(heights, 0.5);
        const int width = percentile(widths, 0.75);  // dashes may take turns with dots
        Chain found;
        std::vector<int> taken;
        for (const int i : chain) {
            const Blob& b = blobs[i];
            if (thin[i] && (b.height() > 1.5 * height + 1 || b.width() > 2 * width + 2))
                continue;  // the dot of "ị"
            (thin[i] ? found.pieces : found.crossings).push_back(b);
            taken.push_back(i);
        }
        const auto dashes = static_cast<std::size_t>(std::ranges::count_if(found.pieces, is_dash));
        if (taken.size() < least_pieces || (!found.crossings.empty() && dashes * 4 < found.pieces.size()))
            continue;
        // Where rows are one line high, every second piece is a crossing. So it is where letters stand
        // below each other, but farther apart than dashes.
        const double widest = found.crossings.size() > found.pieces.size() ? 0.5 * letter : 0.7 * letter;
        if (found.crossings.size() > found.pieces.size() + 2 ||
            (found.crossings.size() * 2 > found.pieces.size() &&
             std::ranges::adjacent_find(taken, [&](int a, int b) {
                 return blobs[b].left - blobs[a].right > widest;
             }) != taken.end()))
            continue;
        // Corners and the heads of upright rules stand before the first piece: one or two, and what
        // follows them at the distance of dashes.
        if (search.with_crossings && !found.crossings.empty()) {
            int start = found.pieces.front().left;
            for (const double near : {0.8 * letter, 0.4 * letter}) {
                const auto head = std::ranges::find_if(candidates, [&](int i) {
                    const int gap = start - blobs[i].right;
                    return gap >= 0 && gap < near && !gone[i] && !thin[i] &&
                           is_crossing(blobs[i], found.pieces.front(), letter);
                });
                if (head == candidates.end()) break;
                found.crossings.push_back(blobs[*head]);
                taken.push_back(*head);
                start = blobs[*head].left;
            }
        }
        for (const int i : taken) gone[i] = 1;
        chains.push_back(std::move(found));
    }
    std::size_t index = 0;
    std::erase_if(blobs, [&](const Blob&) { return gone[index++] != 0; });
    return chains;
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
        return !b.dots && high < 0.55 * letter && high <= 1.6 * low + 1 && b.area * 2 > low * high;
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
    // Two specks of dust are easily alike, but seldom as large as stops and at the foot of a letter.
    const auto are_stops = [&](const Blob& first, const Blob& last) {
        const double left = first.left - 1.5 * letter, right = last.right + 1.5 * letter;
        const double off = 0.12 * letter + 1;
        return std::min(first.height(), last.height()) > 0.13 * letter &&
               near_by.any_near(left, last.bottom - off, right, last.bottom + off, [&](const Blob& b) {
                   return b.height() * 2 > letter && std::abs(b.bottom - last.bottom) <= off &&
                          b.right > left && b.left < right;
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
    const auto is_below = [&](const Blob& above, const Blob& rule) {
        const int down = rule.top - above.bottom;
        return down > letter && down < 5 * letter && above.left < rule.right && rule.left < above.right;
    };
    // Two dots above each other, and no letter to their right.
    const auto follows_colon = [&](const Blob& rule) {
        return std::ranges::any_of(blobs, [&](const Blob& low) {
            const auto is_dot = [&](const Blob& b) { return std::max(b.width(), b.height()) * 2 < letter; };
            if (!is_dot(low) || !is_below(low, rule)) return false;
            bool colon = false;
            for (const Blob& b : blobs) {
                colon = colon || (is_dot(b) && b.bottom < low.top && low.bottom - b.top < 1.3 * letter &&
                                  std::abs(b.left + b.right - low.left - low.right) < low.width());
                if (b.left > low.right && b.top < low.bottom && b.bottom > low.top - letter) return false;
            }
            return colon;
        });
    };
    std::vector<Blob> lines, level = rules.level;
    std::ranges::stable_sort(level, {}, &Blob::top);
    for (const Blob& rule : level) {
        if (is_cell_border(rule) || carries_text(rule)) continue;
        const bool goes_on =
            std::ranges::any_of(lines, [&](const Blob& line) { return is_below(line, rule); });
        if (!goes_on && !follows_word(rule) && !follows_colon(rule)) continue;
        Blob& line = lines.emplace_back(rule);
        line.bottom = rule.top - letter / 10;  // nearly where the letters beside it stand
        line.top = line.bottom - std::max(1, rule.height());
        line.dots = std::max(3, static_cast<int>(std::lround(rule.width() / (1.1 * letter))));
        line.drawn = true;
    }
    return lines;
}

}  // namespace lumora::ocr
