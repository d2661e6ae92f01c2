#pragma once

#include "ocr/reading/line_reader.h"
#include "ocr/reading/raw_line.h"
#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Reads one row of a page; coordinates are those of the picture the page was made of.
[[nodiscard]] Result<RawOcrLine> read_row(const LineReader& reader, const Page& page, const Row& row);

}  // namespace lumora::ocr
