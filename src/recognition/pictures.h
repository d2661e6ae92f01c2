#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/image.h"
#include "preprocess/rules/drawn_rules.h"
#include "store/records.h"

// What on a page is a picture is decided here, once for all: whoever lays out or writes the page goes by the
// labels that its regions get.
namespace lumora::recognition {

// Finds the photographs, charts and codes that are printed on a page, also in cells between its `rules`: what
// is as wide and high as several letters and too dense for text or the strokes of a pen. Figures among the
// `regions` grow to the whole of what they show.
[[nodiscard]] std::vector<Box> find_pictures(const RgbImage& page, const preprocess::DrawnRules& rules,
                                             std::span<const Line> lines, std::span<LayoutRegion> regions);

// Takes out of cells and lines what was read into pictures.
void drop_text_in_pictures(std::span<const Box> pictures, std::uint64_t page_index, std::span<Table> tables,
                           std::vector<Line>& lines);

// Now that text and tables are known: keeps those figures and seals of the layout model that are some, adds
// what it overlooked, and says by their labels what they show. `found`: by find_pictures. Tables that are
// drawings become pictures.
void decide_pictures(const RgbImage& page, std::span<const Box> found, std::vector<Line>& lines,
                     std::vector<Table>& tables, std::vector<LayoutRegion>& regions);

}  // namespace lumora::recognition
