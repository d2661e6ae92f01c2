#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "store/records.h"
#include "table/ruled/ink_mask.h"

// Drawn lines of a page picture.
namespace lumora::table {

enum class RuleKind : std::uint8_t {
    Solid,
    Dashed,
    Dotted,
    ShadeEdge,  // where a shaded band begins or ends; horizontal only
};

// A rule along one axis, in pixels: `pos` is the y of a horizontal or the x of a vertical
// one, `end` lies one past its last pixel.
struct RuleSegment {
    int pos = 0;
    int start = 0;
    int end = 0;
    RuleKind kind = RuleKind::Solid;
    int dashes = 0;  // how many dashes or dots of one size follow each other in it
    [[nodiscard]] int length() const { return end > start ? end - start : 0; }
    bool operator==(const RuleSegment&) const = default;
};

struct WiredRules {
    std::vector<std::uint8_t> ink;  // width x height, 1: ink
    std::vector<RuleSegment> horizontal;
    std::vector<RuleSegment> vertical;
    int width = 0;
    int height = 0;
};

// Solid, dashed and dotted rules and the edges of shaded bands. The text of `lines` tells
// strokes of letters from rules.
[[nodiscard]] WiredRules extract_wired_rules(InkMaskImage mask, std::span<const Line> lines);

}  // namespace lumora::table
