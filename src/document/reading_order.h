#pragma once

#include <vector>

#include "layout/model/blocks.h"
#include "store/records.h"

// One page in the order in which people read it, for texts and copies: the two sides of a letterhead, the
// recipients beside a signature and columns of prose come one after the other, the left one first; rows
// of a form or a table are read across, cell by cell. Documents of many pages are made by join_pages().
namespace lumora::document {

// All that is printed, running heads and page numbers too.
[[nodiscard]] std::vector<const Line*> lines_in_reading_order(const Page& page);

// What a copy of the page is made of.
[[nodiscard]] layout::SynthesizedPage blocks_in_reading_order(const Page& page, bool is_excerpt = false);
[[nodiscard]] std::vector<const layout::ParagraphBlock*> paragraphs_in_reading_order(
    const layout::TwoColumnBlock& block);

// All paragraphs outside the tables.
[[nodiscard]] std::vector<layout::ParagraphBlock> paragraphs_in_reading_order(const Page& page);

}  // namespace lumora::document
