#pragma once

#include <vector>

#include "ocr/ink.h"

namespace lumora::ocr {

// Erases drawn rules from both pictures: thin straight runs of ink, far longer than the strokes
// of a letter. Strokes that cross a level rule stay whole. Gives the upright rules.
std::vector<Blob> erase_rules(GrayImage& grey, GrayImage& ink, int letter, int paper);

}  // namespace lumora::ocr
