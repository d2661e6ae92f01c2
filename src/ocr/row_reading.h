#pragma once

#include "ocr/engine.h"
#include "ocr/line_reader.h"
#include "ocr/page_rows.h"

namespace lumora::ocr {

// Reads one row of a page; coordinates are those of the picture the page was made of.
[[nodiscard]] Result<RawOcrLine> read_row(const LineReader& reader, const Page& page, const Row& row);

}  // namespace lumora::ocr
