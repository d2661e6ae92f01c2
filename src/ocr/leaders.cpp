#include "ocr/leaders.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ocr/statistics.h"

namespace lumora::ocr {
namespace {

constexpr std::size_t least_pieces = 8;  // fewer are read as they stand: "..."

Blob joined(const std::vector<Blob>& pieces) {
    Blob all = pieces.front();
    for (const Blob& b : pieces) {
        all.left = std::min(all.left, b.left), all.right = std::max(all.right, b.right);
        all.top = std::min(all.top, b.top), all.bottom = std::max(all.bottom, b.bottom);
    }
    return all;
}

Blob turned(const Blob& b) {
    return {b.top, b.left, b.bottom, b.right, b.area, b.seed};
}

// Chains of small pieces at one height, each close to the one before it. They leave `blobs`.
std::vector<std::vector<Blob>> take_flat_chains(std::vector<Blob>& blobs, double thickness, double length,
                                                int letter) {
    std::vector<int> small;
    for (std::size_t i = 0; i < blobs.size(); ++i)
        if (blobs[i].height() < thickness && blobs[i].width() < length) small.push_back(static_cast<int>(i));
    std::ranges::stable_sort(small, {}, [&](int i) { return blobs[i].left; });
    std::vector<char> gone(blobs.size());
    std::vector<std::vector<Blob>> chains;
    for (std::size_t first = 0; first < small.size(); ++first) {
        if (gone[small[first]]) continue;
        std::vector<int> chain = {small[first]};
        for (std::size_t next = first + 1; next < small.size(); ++next) {
            const Blob &a = blobs[chain.back()], &b = blobs[small[next]];
            if (b.left - a.right > 0.8 * letter) break;
            if (!gone[small[next]] && b.left >= a.right &&
                std::abs(b.top + b.bottom - a.top - a.bottom) <= 0.12 * letter + 1)
                chain.push_back(small[next]);
        }
        // The lower dot of a colon before the leader, and that of a letter.
        const auto has_partner = [&](int i) {
            const Blob& dot = blobs[i];
            return std::ranges::any_of(blobs, [&](const Blob& b) {
                return b.bottom <= dot.top && dot.top - b.bottom < letter && b.left < dot.right &&
                       dot.left < b.right;
            });
        };
        while (chain.size() >= least_pieces && has_partner(chain.front())) chain.erase(chain.begin());
        while (chain.size() >= least_pieces && has_partner(chain.back())) chain.pop_back();
        if (chain.size() < least_pieces) continue;
        std::vector<int> heights, widths;
        for (const int i : chain) heights.push_back(blobs[i].height()), widths.push_back(blobs[i].width());
        const int height = percentile(heights, 0.5), width = percentile(widths, 0.5);
        std::vector<Blob> pieces;
        for (const int i : chain) {
            const Blob& b = blobs[i];
            if (b.height() > 1.5 * height + 1 || b.width() > 2 * width + 2) continue;  // the dot of "ị"
            pieces.push_back(b);
        }
        if (pieces.size() < least_pieces) continue;
        for (const int i : chain) {
            const Blob& b = blobs[i];
            gone[i] = !(b.height() > 1.5 * height + 1 || b.width() > 2 * width + 2);
        }
        chains.push_back(std::move(pieces));
    }
    std::size_t index = 0;
    std::erase_if(blobs, [&](const Blob&) { return gone[index++] != 0; });
    return chains;
}

}  // namespace

Chains take_chains(std::vector<Blob>& blobs, int letter) {
    Chains found;
    const auto erase = [&](const std::vector<Blob>& pieces) {
        found.erased.insert(found.erased.end(), pieces.begin(), pieces.end());
    };
    for (const auto& pieces : take_flat_chains(blobs, 0.36 * letter, 3.5 * letter, letter)) {
        erase(pieces);
        std::vector<int> widths, heights;
        for (const Blob& b : pieces) widths.push_back(b.width()), heights.push_back(b.height());
        // Dashes make a rule; what is round, or nearly so, a leader.
        if (percentile(widths, 0.5) > 1.8 * percentile(heights, 0.5) + 1) continue;
        Blob leader = joined(pieces);
        leader.dots = static_cast<int>(pieces.size());
        found.leaders.push_back(leader);
    }
    for (Blob& b : blobs) b = turned(b);
    for (auto& pieces : take_flat_chains(blobs, 0.25 * letter, 3.5 * letter, letter)) {
        for (Blob& b : pieces) b = turned(b);
        erase(pieces);
        found.upright.push_back(joined(pieces));
    }
    for (Blob& b : blobs) b = turned(b);
    return found;
}

}  // namespace lumora::ocr
