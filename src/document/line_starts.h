#pragma once

#include <cstdint>

#include "layout/model/blocks.h"

// Where lines begin, in twips from the margin.
namespace lumora::document {

struct ItemPlace {
    std::int32_t left = 0;        // of the lines after the first
    std::int32_t first_line = 0;  // the marker, from there
    std::int32_t text = 0;        // behind the marker
};
[[nodiscard]] ItemPlace item_place(const layout::ParagraphBlock& block);

// A list marker counts as part of the text.
struct LineStarts {
    std::int32_t first = 0;
    std::int32_t others = 0;
};
[[nodiscard]] LineStarts line_starts(const layout::ParagraphBlock& block);

}  // namespace lumora::document
