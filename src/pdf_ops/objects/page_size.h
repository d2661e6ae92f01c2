#pragma once

#include <string_view>
#include <vector>

#include "base/result.h"

namespace lumora::pdf_ops {

// In points (1/72 inch), as the page is shown: turned, cropped, with its user unit.
struct PdfPageSize {
    float width = 0;
    float height = 0;
    bool operator==(const PdfPageSize&) const = default;
};

// The sizes of all pages of a PDF in memory. One page without a usable size fails them all.
[[nodiscard]] Result<std::vector<PdfPageSize>> collect_pdf_pages(std::string_view pdf);

}  // namespace lumora::pdf_ops
