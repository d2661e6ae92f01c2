#pragma once

#include <cstdint>
#include <vector>

#include "base/image.h"

namespace lumora::preprocess {

constexpr std::uint32_t least_scan_side = 400;  // smaller pictures are no scans of pages

// A thin dark line from one edge of a picture to the opposite one. Its middle runs straight
// from `first`, at the first row of pixels, to `last`, at the last one; for a level streak,
// read columns for rows.
struct Streak {
    float first = 0;
    float last = 0;
    float width = 0;
    bool is_shadow = false;  // of a fold: text shows through it
    [[nodiscard]] float middle(float share) const { return first + (last - first) * share; }
};

struct Streaks {
    std::vector<Streak> upright;  // from top to bottom
    std::vector<Streak> level;
    [[nodiscard]] bool empty() const { return upright.empty() && level.empty(); }
};

// Lines that dirt on a scanner's glass draws, and sharp creases: they run on past the text and the tables to
// both edges of the sheet, and lean where the page was straightened. Drawn rules and frames end
// before the edges, or hold the rows of a table that was cut out.
[[nodiscard]] Streaks find_streaks(const GrayImage& picture);

// Shadows that the folds of a letter throw across the whole sheet.
[[nodiscard]] Streaks find_folds(const GrayImage& picture);

// Rows of pixels that a fax lost on its way: white, though strokes of letters go on below them. They would
// cut a line of text in two; mend_streaks joins it.
[[nodiscard]] Streaks find_lost_rows(const GrayImage& picture);

}  // namespace lumora::preprocess
