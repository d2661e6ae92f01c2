#pragma once

namespace lumora::pdf_ops {

struct PaperSize {
    double width = 0;
    double height = 0;
    bool operator==(const PaperSize&) const = default;
};

}  // namespace lumora::pdf_ops
