#pragma once

#include <span>
#include <vector>

#include "base/image.h"
#include "base/result.h"
#include "pdf_ops/redaction/sensitive_data.h"
#include "store/records.h"

namespace lumora::pdf_ops {

inline constexpr float table_dpi = 150;

// The cells of a page's tables, for whoever searches its text.
[[nodiscard]] std::vector<DetectionTable> list_table_cells(const Page& page);

// The tables in the text of a PDF page. `picture`: of the page, at table_dpi.
[[nodiscard]] Result<std::vector<DetectionTable>> find_text_tables(std::span<const OcrDetectionLine> text,
                                                                   RgbImage picture);

}  // namespace lumora::pdf_ops
