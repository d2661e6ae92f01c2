#pragma once

#include <span>
#include <vector>

#include "layout/line_view.h"
#include "layout/paragraph.h"

namespace lumora::layout {

// build_paragraphs() for lines whose facts are known already.
[[nodiscard]] std::vector<ParagraphBlock> build_paragraphs(std::span<const LineView* const> lines,
                                                           const PageFrame& page,
                                                           const SynthesisContext& context);

// One line as a plain paragraph in its own style.
[[nodiscard]] ParagraphBlock line_paragraph(const LineView& view);

}  // namespace lumora::layout
