#pragma once

#include <functional>
#include <span>
#include <vector>

#include "document/footnotes.h"
#include "document/page_entries.h"
#include "document/page_geometry.h"
#include "document/running_text.h"
#include "store/records.h"

namespace lumora::document {

// Recognised pages as one document that one can go on writing in: one set of font sizes, paragraphs
// whole across pages and columns, the margins of the source, running heads and page numbers apart.
struct JoinedDocument {
    std::vector<Page> source;  // what the entries point into
    std::vector<PageEntry> pages;
    layout::Typeface typeface = layout::Typeface::Serif;
    RunningText running;
    std::vector<Footnote> footnotes;  // in the order of the pages
};

// `geometry` has a record for each page, or none. `has_picture` tells whether there is a picture
// to cut figures from, by the page's position.
[[nodiscard]] JoinedDocument join_pages(std::vector<Page> pages, std::span<const PageGeometry> geometry,
                                        const std::function<bool(std::size_t)>& has_picture);

}  // namespace lumora::document
