#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "store/records.h"

// What all stages of the refinement of regions work on; lives during one call.
namespace lumora::layout {

// The text of one line outside tables, or half of a line that holds two columns.
struct LineBlock {
    std::string_view text;  // trimmed; a view into the line
    Box box;
    float height = 0;  // of the whole line, at least 8
};

struct RefineInput {
    std::vector<LineBlock> blocks;
    std::vector<Box> tables;
    float typical_height = 24;  // of a line on this page
    float page_width = 0;
    float page_height = 0;
};

[[nodiscard]] RefineInput make_refine_input(std::span<const Line> lines, std::span<const Table> tables,
                                            float page_width, float page_height);

using BlockList = std::vector<std::size_t>;  // positions in RefineInput::blocks

[[nodiscard]] Box box_of_blocks(const RefineInput& input, const BlockList& blocks);

[[nodiscard]] float box_area(const Box& box);  // 0 for a box turned inside out

}  // namespace lumora::layout
