#pragma once

#include <span>

#include "layout/page/body_context.h"

namespace lumora::layout {

// Marks the rows that are set centred together: the lines of a title with what stands below
// it, such as "(Kèm theo Quyết định ...)". A single centred line is left to the paragraph
// builder.
void mark_framed_notices(std::span<Row> rows, const BodyContext& body);
void mark_centered_rows(std::span<Row> rows, const BodyContext& body);

void set_centered(std::span<ParagraphBlock> paragraphs);

// Takes the marked rows from `first` on, after what is pending, and gives the first row behind them. Lines of
// one look become one paragraph.
[[nodiscard]] std::size_t take_centered_rows(std::span<const Row> rows, std::size_t first, LineList& pending,
                                             const BodyContext& body);

}  // namespace lumora::layout
