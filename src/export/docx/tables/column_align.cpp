#include "export/docx/tables/column_align.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <utility>
#include <vector>

#include "base/numbers.h"

namespace lumora::docx {
namespace {

using Texts = std::span<const CellLayout* const>;

float usual_place(Texts texts, Align align) {
    std::vector<float> places;
    for (const CellLayout* text : texts) places.push_back(text->place(align));
    return percentile(std::move(places), 0.5);
}

// Texts of different widths are level on the side on which they are aligned. Each is compared with the one
// above it, because a photographed column can lean.
std::optional<Align> told_by_edges(Texts texts) {
    constexpr float least_change = 0.15f, most_change = 2;
    constexpr std::array ways = {Align::Left, Align::Center, Align::Right};
    std::array<float, ways.size()> changes{};
    for (std::size_t i = 1; i < texts.size(); ++i)
        for (std::size_t way = 0; way < ways.size(); ++way)
            changes[way] +=
                std::min(std::fabs(texts[i]->place(ways[way]) - texts[i - 1]->place(ways[way])), most_change);
    const auto least = std::ranges::min_element(changes);
    const float best = std::exchange(*least, std::numeric_limits<float>::infinity());
    const float next = std::ranges::min(changes);
    if (next < least_change * static_cast<float>(texts.size() - 1) || 2 * best > next) return std::nullopt;
    return ways[static_cast<std::size_t>(least - changes.begin())];
}

// Below the middle of their heading, or in that of their cells, with room on both sides.
bool is_centered(Texts texts, const CellLayout* heading) {
    constexpr float slack = 0.3f, least_room = 0.8f;
    const float middle = heading ? heading->place(Align::Center) : 0;
    return std::fabs(usual_place(texts, Align::Center) - middle) <= slack &&
           usual_place(texts, Align::Left) >= least_room && usual_place(texts, Align::Right) <= -least_room;
}

// None when no text shows it.
std::optional<Align> seen_most(Texts texts) {
    std::map<Align, std::size_t> votes;
    for (const CellLayout* text : texts)
        if (const auto align = text->align()) ++votes[*align];
    const auto most = std::ranges::max_element(votes, {}, [](const auto& vote) { return vote.second; });
    return most == votes.end() ? std::nullopt : std::optional(most->first);
}

}  // namespace

ColumnAlign::ColumnAlign(Texts texts, const CellLayout* heading) : likely_(seen_most(texts)) {
    if (texts.size() < 2) return;
    usual_ = told_by_edges(texts);
    if (!usual_ && is_centered(texts, heading)) usual_ = Align::Center;
    if (usual_) place_ = usual_place(texts, *usual_);
}

bool ColumnAlign::holds(const CellLayout& text) const {
    constexpr float slack = 0.7f;
    constexpr std::size_t telling_lines = 3;
    if (!usual_ || text.line_count() == 0) return false;
    if (text.line_count() >= telling_lines && text.told_by_short_lines().value_or(*usual_) != *usual_)
        return false;
    return std::fabs(text.place(*usual_) - place_) <= slack;
}

}  // namespace lumora::docx
