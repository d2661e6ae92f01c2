#pragma once

#include <span>
#include <string>
#include <vector>

#include "layout/regions/refine_blocks.h"

namespace lumora::layout {

// Lines that will become one text region.
struct BlockGroup {
    std::string label;
    LayoutRole role = LayoutRole::Paragraph;
    BlockList blocks;  // never empty
    Box box;
    float score = 0;
};

// The blocks that a region holds, going by their widths and heights.
[[nodiscard]] BlockList collect_region_members(const RefineInput& input, const Box& region);

// Sets label and role from the wording and the place of the group's lines.
void classify_block_group(const RefineInput& input, BlockGroup& group);

// Cuts one text region of the model into its columns, and those where blank space is.
[[nodiscard]] std::vector<BlockGroup> group_region_blocks(const RefineInput& input,
                                                          const LayoutRegion& region,
                                                          const BlockList& members);

// Merges groups that are mostly the same and leaves every block to one group only.
[[nodiscard]] std::vector<BlockGroup> consolidate_groups(const RefineInput& input,
                                                         std::vector<BlockGroup> groups);

// Gathers the blocks that are in none of `groups` into paragraphs of their own.
[[nodiscard]] std::vector<BlockGroup> group_unassigned_blocks(const RefineInput& input,
                                                              std::span<const BlockGroup> groups);

}  // namespace lumora::layout
