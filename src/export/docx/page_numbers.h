#pragma once

#include <span>
#include <vector>

#include "export/docx/page_geometry.h"
#include "store/records.h"

namespace lumora::docx {

// Removes the printed page numbers from the pages' lines: "2", "- 2 -", "Trang 2/15" in the top
// or bottom margin, when they rise with the pages. A number that could as well be something
// else stays.
void strip_running_page_numbers(std::span<Page> pages, std::span<const PageGeometry> geometry);

}  // namespace lumora::docx
