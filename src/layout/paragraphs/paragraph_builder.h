#pragma once

#include <span>
#include <vector>

#include "layout/lines/line_view.h"
#include "layout/paragraphs/paragraph.h"

namespace lumora::layout {

// build_paragraphs() for lines whose facts are known already.
[[nodiscard]] std::vector<ParagraphBlock> build_paragraphs(std::span<const LineView* const> lines,
                                                           const PageFrame& page,
                                                           const SynthesisContext& context);

// The lines as one plain paragraph in their own style, whatever their place. There must be at least one. Of
// the first only the last `first_length` bytes count: a list marker can stand before.
[[nodiscard]] ParagraphBlock line_paragraph(std::span<const LineView* const> lines,
                                            std::size_t first_length = std::string::npos);

// The pieces of one printed line as one paragraph. They keep their places where they stand
// further apart than words do, or have dots to write on between them.
[[nodiscard]] ParagraphBlock row_paragraph(std::span<const LineView* const> row,
                                           const SynthesisContext& context, std::uint64_t indent = 0);

// How far a row that stands off the text's margin is indented, in twips.
[[nodiscard]] std::uint64_t row_indent(std::span<const LineView* const> row, const SynthesisContext& context);

}  // namespace lumora::layout
