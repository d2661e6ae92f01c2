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

// The lines as one plain paragraph in their own style, whatever their place. There must be
// at least one.
[[nodiscard]] ParagraphBlock line_paragraph(std::span<const LineView* const> lines, char separator = ' ');

}  // namespace lumora::layout
