#pragma once

#include <functional>
#include <string_view>

#include "pdf_ops/output/output_pdf.h"

namespace lumora::pdf_ops {

// A slot whose redactions are already burnt into its picture, if it had any.
struct OutputJob {
    std::vector<PageSlot> slots;
    PageDecorations decorations;
};

using WriteOutput = std::function<void(std::string_view)>;

// Hands the finished file to `write` in pieces. Nothing was written when it fails before the first.
[[nodiscard]] Result<> assemble_pdf(const OutputJob& job, const WriteOutput& write);

}  // namespace lumora::pdf_ops
