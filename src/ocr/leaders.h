#pragma once

#include <vector>

#include "ocr/ink.h"

namespace lumora::ocr {

// Rows of dots and dashes, taken out of the loose pieces of ink.
struct Chains {
    std::vector<Blob> leaders;  // side by side: dots that lead the eye or await handwriting
    std::vector<Blob> upright;  // one below the other: drawn rules
    std::vector<Blob> erased;   // every single piece of them, and of dashed rules
};

// Takes the pieces out of `blobs`. `letter` is the usual height of the page's letters.
[[nodiscard]] Chains take_chains(std::vector<Blob>& blobs, int letter);

}  // namespace lumora::ocr
