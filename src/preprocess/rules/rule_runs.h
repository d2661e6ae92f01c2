#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "preprocess/rules/drawn_rules.h"

// The steps that turn ink into rules.
namespace lumora::preprocess {

// Rules along the rows of an ink plane, row by row: unbroken runs of at least `min_length` pixels.
// `crossing` are rules of the other direction: shorter runs count when they reach from one solid one to
// another (the side of a low cell). A dark area has rules no deeper than `edge`.
[[nodiscard]] std::vector<RuleSegment> find_rules_in_rows(const std::vector<std::uint8_t>& ink, int width,
                                                          int height, int min_length,
                                                          std::span<const RuleSegment> crossing = {},
                                                          int edge = 14);

// Joins the pieces of one rule: those of neighbouring rows, and those that continue each
// other with a gap of at most `max_gap` pixels.
[[nodiscard]] std::vector<RuleSegment> merge_rule_pieces(std::vector<RuleSegment> pieces, int max_gap,
                                                         bool weigh_by_length);

// With the pieces joined that a bad copy has left of dotted rules. Between them the rule may be missing for
// good.
[[nodiscard]] std::vector<RuleSegment> join_worn_rules(std::vector<RuleSegment> rules);

// Drops the broken rules that lie on solid ones: these were found twice.
void drop_doubles(std::vector<RuleSegment>& rules);

// A rule that leans a little comes in several long pieces beside each other: makes them one.
[[nodiscard]] std::vector<RuleSegment> join_leaning_pieces(const std::vector<RuleSegment>& rules);

// Ink seen so that the rules of one direction run along x.
struct InkView {
    const std::uint8_t* pixels;
    std::ptrdiff_t along, across;  // steps in memory
};

// Strokes of letters below or beside each other can look like a rule in pieces. They keep away from the rules
// that cross it, as its own pieces don't. `unit`: the width of a thin rule.
[[nodiscard]] bool is_drawn_to_the_corners(const RuleSegment& rule, std::span<const RuleSegment> crossing,
                                           const InkView& ink, int unit);

}  // namespace lumora::preprocess
