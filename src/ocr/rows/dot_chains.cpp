#include "ocr/rows/dot_chains.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "base/numbers.h"
#include "ocr/rows/blob_index.h"

namespace lumora::ocr {
namespace {

constexpr std::size_t least_pieces = 8;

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

class ChainFinder {
  public:
    ChainFinder(const std::vector<Blob>& blobs, const std::vector<Blob>& rules, const ChainSearch& search,
                int letter)
        : blobs_(blobs),
          rules_(rules),
          search_(search),
          letter_(letter),
          thin_(blobs.size()),
          gone_(blobs.size()),
          candidates_(find_candidates()),
          near_by_(blobs),
          stripes_(blobs, candidates_, letter) {}

    std::vector<Chain> find() {
        std::vector<Chain> chains;
        for (const int first : candidates_) {
            if (gone_[first] || !thin_[first]) continue;
            Found found = sort_out(
                without_dots_of_text(follow_chain(blobs_, stripes_, first, thin_, gone_, rules_, letter_)));
            if (!is_chain(found) || (search_.with_crossings && has_stems(found.chain))) continue;
            if (search_.with_crossings && !found.chain.crossings.empty()) add_head(found);
            for (const int i : found.taken) gone_[i] = 1;
            chains.push_back(std::move(found.chain));
        }
        return chains;
    }
    [[nodiscard]] const std::vector<char>& gone() const { return gone_; }

  private:
    struct Found {
        Chain chain;
        std::vector<int> taken;  // its pieces and crossings
    };

    // Also says which pieces are thin. From left to right.
    std::vector<int> find_candidates() {
        std::vector<int> candidates;
        for (std::size_t i = 0; i < blobs_.size(); ++i) {
            thin_[i] = blobs_[i].height() < search_.thickness && blobs_[i].width() < search_.length;
            if (thin_[i] || (search_.with_crossings && blobs_[i].height() < 4 * letter_))
                candidates.push_back(static_cast<int>(i));
        }
        std::ranges::stable_sort(candidates, {}, [&](int i) { return blobs_[i].left; });
        return candidates;
    }

    // The lower dot of a colon before a leader, and that of a letter.
    [[nodiscard]] bool is_dot_of_text(int i) const {
        const Blob& dot = blobs_[i];
        return search_.after_text && !(is_dash(dot) && dot.width() * 3 > letter_) &&
               near_by_.any_near(dot.left, dot.top - letter_, dot.right, dot.top, [&](const Blob& b) {
                   return b.bottom <= dot.top && dot.top - b.bottom < letter_ && b.left < dot.right &&
                          dot.left < b.right;
               });
    }
    [[nodiscard]] std::vector<int> without_dots_of_text(std::vector<int> chain) const {
        while (chain.size() >= least_pieces && is_dot_of_text(chain.front())) chain.erase(chain.begin());
        while (chain.size() >= least_pieces && is_dot_of_text(chain.back())) chain.pop_back();
        return chain;
    }

    // Leaves out what is larger than the other pieces, such as the dot of "ị".
    [[nodiscard]] Found sort_out(const std::vector<int>& chain) const {
        Found found;
        if (chain.size() < least_pieces) return found;
        std::vector<int> heights, widths;
        for (const int i : chain)
            if (thin_[i]) heights.push_back(blobs_[i].height()), widths.push_back(blobs_[i].width());
        const int height = percentile(std::move(heights), 0.5);
        const int width = percentile(std::move(widths), 0.75);  // dashes may take turns with dots
        for (const int i : chain) {
            const Blob& b = blobs_[i];
            if (thin_[i] && (b.height() > 1.5 * height + 1 || b.width() > 2 * width + 2)) continue;
            (thin_[i] ? found.chain.pieces : found.chain.crossings).push_back(b);
            found.taken.push_back(i);
        }
        return found;
    }

    // Where words with "i" and "ị" begin the lines of a text, dots and stems stand below each other like
    // the dashes of a rule, but never at even distances.
    [[nodiscard]] static bool has_uneven_gaps(const Chain& chain) {
        std::vector<int> gaps;
        for (std::size_t i = 1; i < chain.pieces.size(); ++i) {
            const Blob &a = chain.pieces[i - 1], &b = chain.pieces[i];
            const bool crossed = std::ranges::any_of(
                chain.crossings, [&](const Blob& c) { return c.left >= a.left && c.left < b.left; });
            if (!crossed) gaps.push_back(b.left - a.right);
        }
        return !gaps.empty() && std::ranges::max(gaps) > 3 * std::ranges::min(gaps) + 2;
    }

    [[nodiscard]] bool is_chain(const Found& found) const {
        const std::size_t pieces = found.chain.pieces.size(), crossings = found.chain.crossings.size();
        const auto dashes = static_cast<std::size_t>(std::ranges::count_if(found.chain.pieces, is_dash));
        if (found.taken.size() < least_pieces || (crossings > 0 && dashes * 4 < pieces)) return false;
        constexpr std::size_t few = 12;
        if (crossings > 0 && pieces < few && has_uneven_gaps(found.chain)) return false;
        // Where rows are one line high, every second piece is a crossing. So it is where letters stand
        // below each other, but farther apart than dashes.
        if (crossings > pieces + 2) return false;
        const double widest = crossings > pieces ? 0.5 * letter_ : 0.7 * letter_;
        const auto far_apart = [&](int a, int b) { return blobs_[b].left - blobs_[a].right > widest; };
        return crossings * 2 <= pieces ||
               std::ranges::adjacent_find(found.taken, far_apart) == found.taken.end();
    }

    // "Cái" in each cell of a narrow column: the stems of "i" stand below each other like dashes, but each
    // has a letter right beside it.
    [[nodiscard]] bool has_stems(const Chain& chain) const {
        const double near = 0.3 * letter_;
        std::ptrdiff_t dashes = 0, stems = 0;
        for (const Blob& piece : chain.pieces) {
            if (!is_dash(piece) || piece.width() * 2 < letter_) continue;
            ++dashes;
            const auto is_beside = [&](const Blob& b) {
                const int gap = std::max(b.top - piece.bottom, piece.top - b.bottom);
                return gap >= 0 && gap < near && b.height() > near && b.width() * 2 > letter_ &&
                       b.left < piece.right && b.right > piece.left;
            };
            const int reach = static_cast<int>(near) + 1;
            stems += near_by_.any_near(piece.left, piece.top - reach, piece.right, piece.bottom + reach,
                                       is_beside);
        }
        return stems * 3 > dashes * 2;
    }

    // Corners and the heads of upright rules stand before the first piece: one or two, and what
    // follows them at the distance of dashes.
    void add_head(Found& found) const {
        int start = found.chain.pieces.front().left;
        for (const double near : {0.8 * letter_, 0.4 * letter_}) {
            const auto head = std::ranges::find_if(candidates_, [&](int i) {
                const int gap = start - blobs_[i].right;
                return gap >= 0 && gap < near && !gone_[i] && !thin_[i] &&
                       is_crossing(blobs_[i], found.chain.pieces.front(), letter_);
            });
            if (head == candidates_.end()) return;
            found.chain.crossings.push_back(blobs_[*head]);
            found.taken.push_back(*head);
            start = blobs_[*head].left;
        }
    }

    const std::vector<Blob>& blobs_;
    const std::vector<Blob>& rules_;
    const ChainSearch& search_;
    int letter_;
    std::vector<char> thin_, gone_;
    std::vector<int> candidates_;
    BlobIndex near_by_;
    Stripes stripes_;
};

}  // namespace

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

std::vector<Chain> take_flat_chains(std::vector<Blob>& blobs, const std::vector<Blob>& rules,
                                    const ChainSearch& search, int letter) {
    ChainFinder finder(blobs, rules, search, letter);
    std::vector<Chain> chains = finder.find();
    std::size_t index = 0;
    std::erase_if(blobs, [&](const Blob&) { return finder.gone()[index++] != 0; });
    return chains;
}

}  // namespace lumora::ocr
