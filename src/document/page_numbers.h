#pragma once

#include <optional>
#include <span>
#include <vector>

#include "document/page_geometry.h"
#include "store/records.h"

namespace lumora::document {

enum class Band { Top, Bottom };

// The margin that a low line stands in, when it takes at most this share of the page's width.
[[nodiscard]] std::optional<Band> margin_band(const Page& page, const Line& line, float widest);

// The next text towards the middle of the page, above or below the line.
[[nodiscard]] const Line* find_neighbour(const Page& page, const Line& line, Band band);

// Whether the pages are one form filled in several times, as receipts and letters of one office are:
// a good part of the text between the margins stands on all of them, at about the same height.
[[nodiscard]] bool repeat_one_form(std::span<const Page* const> pages);

// Removes the printed page numbers from the pages' lines: "2", "- 2 -", "Trang 2/15" in the top
// or bottom margin, when they rise with the pages. A number that could as well be something
// else stays.
void strip_running_page_numbers(std::span<Page> pages, std::span<const PageGeometry> geometry);

}  // namespace lumora::document
