#pragma once

#include <string>

#include "base/image.h"

namespace lumora::preprocess {

struct PageSketch;

// What a page is judged by, and the verdict. Measures are taken inside the outer edge of the
// sheet, so that the shadows of a scanner's lid and punch holes don't count.
struct BlankPageAnalysis {
    bool blank = false;
    std::string reason;         // ready to show
    float ink_ratio = 0;        // share of the pixels that are ink, 0 to 1
    float largest_mark = 0;     // longer side of the largest mark, as a share of the page's
    float largest_colored = 0;  // the same for marks in colour; 0 on a page with text
    int letters = 0;            // most marks of letter size that stand in one row
    // A blank page has rows of pale letters: faded print or what shows through from the back. Only reading
    // tells which.
    bool has_faint_rows = false;
};

// `ink_threshold` is the share of ink from which a page has content whatever it looks like.
// A page with one short line of text is not blank even below it; dirt, edge shadows and print
// showing through from the back leave a page blank. Serves images from 72 dpi up.
[[nodiscard]] BlankPageAnalysis analyze_blank_page(const RgbImage& image, float ink_threshold);
[[nodiscard]] BlankPageAnalysis analyze_blank_page(const PageSketch& sketch, float ink_threshold);

// Whether so much clear print stands on the page that nobody need look for single marks.
[[nodiscard]] bool is_full_of_print(const PageSketch& sketch);

}  // namespace lumora::preprocess
