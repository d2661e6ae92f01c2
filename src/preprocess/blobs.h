#pragma once

#include <span>
#include <vector>

#include "base/image.h"

namespace lumora::preprocess {

// A connected piece of ink: a letter, a part of one, or dust. Right and bottom lie one
// pixel outside.
struct Blob {
    int left = 0, top = 0, right = 0, bottom = 0;
    int area = 0;  // pixels of ink
    int seed = 0;  // where the ink of its top row begins
    // Of a leader, which counts as one piece:
    int dots = 0;         // none: no leader
    char sign = '.';      // that it consists of; '_' for a drawn line
    bool spaced = false;  // its signs stand as words

    [[nodiscard]] int width() const { return right - left; }
    [[nodiscard]] int height() const { return bottom - top; }
};

// Two pieces as one.
[[nodiscard]] Blob united(const Blob& a, const Blob& b);

// All of them as one; never none.
[[nodiscard]] Blob joined(std::span<const Blob> pieces);

// Pieces of the pixels that are not 0; pixels that touch at a corner belong together.
[[nodiscard]] std::vector<Blob> find_blobs(const GrayImage& ink);

}  // namespace lumora::preprocess
