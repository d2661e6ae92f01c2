#pragma once

#include <span>
#include <vector>

#include "layout/model/blocks.h"
#include "store/records.h"

// Paragraphs for a word processor. Widths, indents and spacing are in twips (1/20 point),
// font sizes in half-points, line spacing in 240ths of a line, boxes in page pixels.
namespace lumora::layout {

// Whether the runs describe the text; if not, all of it has the paragraph's own style.
[[nodiscard]] bool runs_apply(const ParagraphBlock& paragraph);

// Joins the lines of a page, or of a part of it, into paragraphs, in reading order.
//
// Every line with text ends up in exactly one paragraph. Lines of tables must be left out
// by the caller.
[[nodiscard]] std::vector<ParagraphBlock> build_paragraphs(std::span<const Line* const> lines,
                                                           const PageFrame& page,
                                                           const SynthesisContext& context);

}  // namespace lumora::layout
