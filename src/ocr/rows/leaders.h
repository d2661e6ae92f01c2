#pragma once

#include <vector>

#include "ocr/rows/ink.h"

namespace lumora::ocr {

// Rows of dots and dashes, taken out of the loose pieces of ink.
struct Chains {
    std::vector<Blob> leaders;  // dots that lead the eye or await handwriting
    std::vector<Blob> erased;   // every single piece of them, and of dashed rules
};

// Takes the pieces out of `blobs`. `letter` is the usual height of the page's letters, `rules` are
// the upright ones: dots that run across one are a rule as well.
[[nodiscard]] Chains take_chains(std::vector<Blob>& blobs, const std::vector<Blob>& rules, int letter);

struct Leaders {
    std::vector<Blob> free;    // parts that nothing is written on
    std::vector<Blob> erased;  // single dots between words on a dotted line
};

// Sorts out where text stands on dotted lines, and takes those dots out of `blobs`.
[[nodiscard]] Leaders free_leaders(const Chains& chains, std::vector<Blob>& blobs, int letter);

// Takes the few dots of "ngày ... tháng ..." and "../../...." out of `blobs`, each run as one leader.
// Long leaders must have gone before.
[[nodiscard]] Chains take_short_leaders(std::vector<Blob>& blobs, int letter);

}  // namespace lumora::ocr
