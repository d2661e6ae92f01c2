#pragma once

#include <span>

#include "document/page_geometry.h"
#include "document/print/print_size.h"
#include "layout/page/page_blocks.h"

namespace lumora::document {

// Sets the blocks of each page as far apart as they stand on paper, in the sizes that they got;
// paragraphs keep one usual distance. Where something takes more room than on paper, the largest
// gaps give way, so that a page does not run over. `print` and `geometry` have a record for each
// page.
void settle_gaps(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print,
                 std::span<const PageGeometry> geometry);

}  // namespace lumora::document
