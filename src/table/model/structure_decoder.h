#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "store/records.h"

namespace lumora::table {

// What the table model says of a picture, step by step.
struct StructureOutput {
    std::span<const float>
        boxes;  // eight a step: the corners of the cell that it opens, 1.0 is the input's side
    std::span<const float> scores;  // fifty a step, one for each token of the vocabulary
};

// The table that the output spells, in pixels of the picture that the model was shown; its
// cells have no text yet. None for fewer than two rows or four cells.
[[nodiscard]] std::optional<Table> decode_table_structure(const StructureOutput& output,
                                                          std::uint32_t image_width,
                                                          std::uint32_t image_height,
                                                          std::uint64_t page_index);

}  // namespace lumora::table
