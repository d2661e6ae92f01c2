#pragma once

#include <cstdint>

#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Leaves the rows of ink that can be text. `width` is that of the given picture, which was enlarged `zoom`
// times; `cell` says that it is too small to be a page.
void keep_text_rows(Page& page, std::uint32_t width, bool cell, int zoom);

// Gives rows that show too little of it the height of the others, and puts all in reading order.
void settle_rows(Page& page);

}  // namespace lumora::ocr
