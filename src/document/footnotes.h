#pragma once

#include <string>
#include <vector>

#include "layout/model/blocks.h"
#include "store/records.h"

namespace lumora::document {

struct Footnote {
    std::string mark;             // "1", as raised in the text
    layout::ParagraphBlock text;  // without the mark
};

// Takes the footnotes out of a page's lines: what stands at its end, or at that of a column, and begins
// with a number that is raised somewhere in the text above. `paper_width` in twips.
[[nodiscard]] std::vector<Footnote> take_footnotes(Page& page, std::uint32_t paper_width);

}  // namespace lumora::document
