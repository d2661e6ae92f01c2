#pragma once

#include <vector>

#include "ocr/rows/ink.h"

namespace lumora::ocr {

// Dots or dashes in a row.
struct Chain {
    std::vector<Blob> pieces;
    std::vector<Blob> crossings;  // where a dash has grown together with one that runs across it
};

struct ChainSearch {
    double thickness = 0, length = 0;  // a piece has less
    bool with_crossings = false;
    bool after_text = false;  // its ends may be dots of a colon or letter
};

// Chains of small pieces at one height, each close to the one before it or parted from it by one
// of the `rules`. They leave `blobs`. `letter` is the usual height of letters.
[[nodiscard]] std::vector<Chain> take_flat_chains(std::vector<Blob>& blobs, const std::vector<Blob>& rules,
                                                  const ChainSearch& search, int letter);

// All of them as one; never none.
[[nodiscard]] Blob joined(const std::vector<Blob>& pieces);

}  // namespace lumora::ocr
