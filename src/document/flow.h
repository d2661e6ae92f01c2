#pragma once

#include <span>
#include <vector>

#include "document/page_entries.h"

namespace lumora::document {

// Where the text, tables and pictures of a page end, in its pixels.
[[nodiscard]] float content_bottom(const PageEntry& entry);

// A page that ends early, with room for what follows it, was ended on purpose: the next one
// begins with a page break.
void keep_early_page_ends(std::span<PageEntry> entries);

// Tables that stand side by side on the page become columns next to each other.
void put_tables_side_by_side(std::vector<layout::PageBlock>& blocks, std::uint64_t text_width);

// Puts a paragraph together again that the end of a newspaper column cut in two.
void join_paragraphs_across_columns(std::vector<layout::PageBlock>& blocks);

// The same for the end of a page. A page that has nothing else disappears.
void join_paragraphs_across_pages(std::vector<PageEntry>& entries);

}  // namespace lumora::document
