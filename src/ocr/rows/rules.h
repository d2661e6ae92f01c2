#pragma once

#include <vector>

#include "ocr/rows/ink.h"
#include "ocr/rows/straight_page.h"
#include "preprocess/page_picture.h"

namespace lumora::ocr {

struct Rules {
    std::vector<Blob> level;
    std::vector<Blob> upright;
};

// Where drawn rules run, with some room around them.
struct RulePlaces {
    std::vector<PixelRect> level;
    std::vector<PixelRect> upright;
    void add(const PixelRect& area) { level.push_back(area), upright.push_back(area); }  // any may run there
};

// Those of a page: the rules of the picture that `back` leads to.
[[nodiscard]] RulePlaces find_rule_places(const preprocess::PagePicture& picture, const Projection& back,
                                          int letter);

// Erases drawn rules from both pictures: thin straight runs of ink, far longer than the strokes
// of a letter. Strokes that cross a level rule stay whole, and underlines stay in the grey picture.
Rules erase_rules(GrayImage& grey, GrayImage& ink, int letter, int paper, const RulePlaces& places);

}  // namespace lumora::ocr
