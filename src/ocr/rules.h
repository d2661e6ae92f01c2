#pragma once

#include <vector>

#include "ocr/ink.h"

namespace lumora::ocr {

struct Rules {
    std::vector<Blob> level;
    std::vector<Blob> upright;
};

// Erases drawn rules from both pictures: thin straight runs of ink, far longer than the strokes
// of a letter. Strokes that cross a level rule stay whole, and underlines stay in the grey picture.
Rules erase_rules(GrayImage& grey, GrayImage& ink, int letter, int paper);

}  // namespace lumora::ocr
