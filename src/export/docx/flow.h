#pragma once

#include <span>
#include <vector>

#include "export/docx/sections.h"
#include "layout/page_blocks.h"

// What makes the pages read like one document.
namespace lumora::docx {

// Sizes were estimated line by line. Gives all body text one size, all headings another and
// all titles a third, out of the sizes that people use.
void normalize_font_sizes(std::span<layout::SynthesizedPage> pages);

// Puts a paragraph together again that the end of a page cut in two. A page that has
// nothing else disappears.
void join_paragraphs_across_pages(std::vector<PageEntry>& entries);

}  // namespace lumora::docx
