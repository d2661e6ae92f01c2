#pragma once

#include <span>

#include "document/print/print_size.h"
#include "layout/page/page_blocks.h"

namespace lumora::document {

// Gives all body text of the document one size, all headings another and all titles a third,
// out of the sizes that people use; notes, tables, letterheads and signatures keep their own.
// The distances between lines and paragraphs follow the print as well. `print` has a record for each page.
//
// Where the print could not be measured, the sizes that the page synthesis guessed count.
void settle_font_sizes(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print);

}  // namespace lumora::document
