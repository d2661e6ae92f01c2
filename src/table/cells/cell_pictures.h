#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/image.h"
#include "preprocess/rules/drawn_rules.h"
#include "store/records.h"

namespace lumora::table {

// The label of their regions on the page.
inline constexpr std::string_view cell_picture_label = "cell-picture";
// Of formulas that are shown, since lines of text can't hold them.
inline constexpr std::string_view formula_label = "formula-image";

// Finds the pictures, charts and codes that are printed on a page, also in cells between its `rules`: what is
// as wide and high as several letters and too dense for text or the strokes of a pen. Figures among
// the `regions` grow to the whole of what they show.
[[nodiscard]] std::vector<Box> find_pictures(const RgbImage& page, const preprocess::DrawnRules& rules,
                                             std::span<const Line> lines, std::span<LayoutRegion> regions);

// Whether a region holds text on a ground of one colour and nothing else, as a coloured heading does.
[[nodiscard]] bool shows_only_text(const RgbImage& page, const Box& region, std::span<const Line> lines);

// Takes out of cells and lines what was read into their pictures.
void drop_text_in_pictures(std::span<const Box> pictures, std::uint64_t page_index, std::span<Table> tables,
                           std::vector<Line>& lines);

}  // namespace lumora::table
