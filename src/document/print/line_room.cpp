/*
 * Sweeps the widths within 6 percent of the expected one from edge to edge, counting the lines
 * that allow each stretch, and takes the width nearest to the expected one from the stretch that
 * most lines allow.
 */
#include "document/print/line_room.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"

namespace lumora::document {

std::optional<float> find_common_width(std::span<const LineRoom> lines, float expected) {
    constexpr float reach = 0.06f;  // of the expected width
    const float least = expected * (1 - reach), most = expected * (1 + reach);
    struct Edge {
        float width;
        int lines;  // that begin to allow the width here; negative: that no longer do
    };
    std::vector<Edge> edges{{most, 0}};
    for (const LineRoom& line : lines) {
        if (line.least >= std::min(line.most, most) || line.most <= least) continue;
        edges.push_back({std::max(line.least, least), 1});
        edges.push_back({std::min(line.most, most), -1});
    }
    std::ranges::sort(edges, TotalOrder{}, &Edge::width);

    std::optional<float> best;
    int allowing = 0, most_allowing = 0;
    for (std::size_t i = 0; i + 1 < edges.size(); ++i) {
        allowing += edges[i].lines;
        const float from = edges[i].width, to = edges[i + 1].width;
        // Edges at one width must all be counted before the sum holds, so empty stretches are
        // passed over, like those that no line allows.
        if (from == to || allowing < std::max(most_allowing, 1)) continue;
        // A little off the edges, which are measured.
        const float inset = std::min((to - from) / 4, from / 50);
        // Between 1010 and 1020 with 1000 expected, the inset is 2.5 and the width 1012.5.
        const float width = clamp_to(expected, from + inset, to - inset);
        if (allowing > most_allowing || std::abs(width - expected) < std::abs(*best - expected)) best = width;
        most_allowing = allowing;
    }
    return best;
}

}  // namespace lumora::document
