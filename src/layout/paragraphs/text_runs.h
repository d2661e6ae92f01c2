#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "layout/model/blocks.h"
#include "store/records.h"

namespace lumora::layout {

// The style that at least half of the lines have.
[[nodiscard]] TextStyle count_bold_lines(std::span<const Line* const> lines);

// The runs of a paragraph whose text is the trimmed texts of `lines` with one byte between
// them. Only the last `first_length` bytes of the first line belong to it: a list marker
// can stand before. Empty when all of it has the style of count_bold_lines().
[[nodiscard]] std::vector<TextRun> build_paragraph_runs(std::span<const Line* const> lines,
                                                        std::size_t first_length);

}  // namespace lumora::layout
