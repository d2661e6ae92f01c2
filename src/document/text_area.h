#pragma once

#include <span>

#include "document/page_geometry.h"
#include "document/print/print_size.h"
#include "layout/page/page_blocks.h"

namespace lumora::document {

// Moves the right margins so that paragraphs break into the lines that they have on paper, in
// the sizes that they got; those that were set closer to fit stay so. All spans have a record for
// each page.
void fit_text_width(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print,
                    std::span<PageGeometry> geometry);

}  // namespace lumora::document
