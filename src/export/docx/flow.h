#pragma once

#include <vector>

#include "export/docx/sections.h"

namespace lumora::docx {

// Puts a paragraph together again that the end of a page cut in two. A page that has
// nothing else disappears.
void join_paragraphs_across_pages(std::vector<PageEntry>& entries);

}  // namespace lumora::docx
