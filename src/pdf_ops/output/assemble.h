#pragma once

#include <functional>
#include <string_view>

#include "pdf_ops/output/output_pdf.h"
#include "store/paper_size.h"

namespace lumora::pdf_ops {

// Slots whose redactions are already burnt into pictures.
struct OutputJob {
    std::vector<PageSlot> slots;
    PageDecorations decorations;
    // One for each slot, in points; none: a picture has the size that its own resolution gives.
    std::vector<std::optional<PaperSize>> picture_sizes;
};

using WriteOutput = std::function<void(std::string_view)>;

// Hands the finished file to `write` in pieces. Nothing was written when it fails before the first.
[[nodiscard]] Result<> assemble_pdf(const OutputJob& job, const WriteOutput& write);

}  // namespace lumora::pdf_ops
