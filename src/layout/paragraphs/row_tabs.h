#pragma once

#include <span>
#include <vector>

#include "layout/lines/line_view.h"
#include "layout/paragraphs/paragraph.h"

namespace lumora::layout {

// The tabs that keep the pieces of one printed line where they stand, and its rows of dots as long
// as they are. The text is that of line_paragraph(); it begins `indent` twips from the margin.
[[nodiscard]] std::vector<Tab> find_row_tabs(std::span<const LineView* const> row,
                                             const SynthesisContext& context, std::uint64_t indent);

// What the blank at a place of a text is drawn with.
[[nodiscard]] inline Tab::Filling filling_at(std::string_view text, std::size_t place) {
    return text[place] == '_' ? Tab::Filling::Line : Tab::Filling::Dots;
}

}  // namespace lumora::layout
