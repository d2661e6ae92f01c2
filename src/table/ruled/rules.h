#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "base/image.h"
#include "preprocess/rules/drawn_rules.h"
#include "store/records.h"

namespace lumora::table {

using preprocess::count_crossing_tracks;
using preprocess::DrawnRules;
using preprocess::RuleKind;
using preprocess::rules_cross;
using preprocess::RuleSegment;

// Drawn rules that can be of a table.
struct WiredRules {
    std::span<const std::uint8_t> ink;  // of all drawn ones
    std::vector<RuleSegment> horizontal;
    std::vector<RuleSegment> vertical;
    int width = 0;
    int height = 0;
    std::span<const std::uint8_t> gray = {};  // the page, which also shows rules too pale for ink
};

// The pixels of ink in a part of the page, or of what lies around it.
[[nodiscard]] int count_ink(const WiredRules& page, const PixelRect& area);

// The text of `lines` tells strokes of letters from rules. It shows `drawn` and `gray`.
[[nodiscard]] WiredRules extract_wired_rules(const DrawnRules& drawn, const GrayImage& gray,
                                             std::span<const Line> lines);

}  // namespace lumora::table
