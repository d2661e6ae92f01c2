#include "layout/regions/refine_groups.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/rows.h"

namespace lumora::layout {
namespace {

const Box& box_of(const RefineInput& input, std::size_t block) {
    return input.blocks[block].box;
}

void sort_blocks(const RefineInput& input, BlockList& blocks, float Box::*edge) {
    std::ranges::stable_sort(blocks, TotalOrder{},
                             [&](std::size_t block) { return box_of(input, block).*edge; });
}

// The middle of the widest empty strip between the blocks that can separate two columns.
std::optional<float> find_gutter(const RefineInput& input, const BlockList& members) {
    BlockList sorted = members;
    sort_blocks(input, sorted, &Box::x0);
    float widest = std::max(0.05f * input.page_width, 2.2f * input.typical_height);
    std::optional<float> gutter;
    float right = box_of(input, sorted.front()).x1;
    for (const std::size_t block : std::span(sorted).subspan(1)) {
        const Box& box = box_of(input, block);
        const float gap = box.x0 - right, middle = (box.x0 + right) / 2;
        const bool inside = middle > 0.22f * input.page_width && middle < 0.78f * input.page_width;
        if (inside && (gutter ? gap > widest : gap >= widest)) {
            gutter = middle;
            widest = gap;
        }
        right = std::fmax(right, box.x1);
    }
    return gutter;
}

std::vector<BlockList> split_columns(const RefineInput& input, const BlockList& members) {
    if (members.size() < 2) return {members};
    const auto gutter = find_gutter(input, members);
    if (!gutter) return {members};
    BlockList left, right;
    for (const std::size_t block : members)
        (box_of(input, block).center().x < *gutter ? left : right).push_back(block);
    if (left.empty() || right.empty()) return {members};
    return {std::move(left), std::move(right)};
}

std::vector<BlockList> split_at_blank_space(const RefineInput& input, BlockList column) {
    sort_blocks(input, column, &Box::y0);
    std::vector<BlockList> runs;
    float bottom = 0;
    for (const std::size_t block : column) {
        const Box& box = box_of(input, block);
        const bool joins = !runs.empty() && box.y0 - bottom <= 1.15f * input.typical_height;
        if (!joins) runs.emplace_back();
        bottom = joins ? std::fmax(bottom, box.y1) : box.y1;
        runs.back().push_back(block);
    }
    return runs;
}

int role_rank(LayoutRole role) {
    switch (role) {
        case LayoutRole::Header:
        case LayoutRole::Footer:
            return 4;
        case LayoutRole::Title:
            return 3;
        case LayoutRole::Heading:
            return 2;
        case LayoutRole::Paragraph:
            return 1;
        default:
            return 0;
    }
}

bool mostly_same(const BlockGroup& a, const BlockGroup& b) {
    const auto shared = std::ranges::count_if(
        a.blocks, [&](std::size_t block) { return std::ranges::find(b.blocks, block) != b.blocks.end(); });
    return static_cast<float>(shared) / static_cast<float>(std::min(a.blocks.size(), b.blocks.size())) >=
           0.6f;
}

std::vector<BlockGroup> merge_doubles(std::vector<BlockGroup> groups) {
    std::ranges::stable_sort(groups, [](const BlockGroup& a, const BlockGroup& b) {
        if (a.blocks.size() != b.blocks.size()) return a.blocks.size() > b.blocks.size();
        if (role_rank(a.role) != role_rank(b.role)) return role_rank(a.role) > role_rank(b.role);
        return TotalOrder{}(b.score, a.score);
    });
    std::vector<BlockGroup> accepted;
    for (BlockGroup& group : groups) {
        const auto twin =
            std::ranges::find_if(accepted, [&](const BlockGroup& a) { return mostly_same(a, group); });
        if (twin == accepted.end())
            accepted.push_back(std::move(group));
        else
            twin->score = std::fmax(twin->score, group.score);
    }
    return accepted;
}

// The blocks of each row, cut where the space between two of them is wide.
std::vector<BlockList> split_into_pieces(const RefineInput& input, BlockList unassigned) {
    const float widest_gap = std::max(2 * input.typical_height, 0.04f * input.page_width);
    std::vector<BlockList> pieces;
    const auto box_in_page = [&](std::size_t block) -> const Box& { return box_of(input, block); };
    for (const BlockList& row : group_into_rows(std::move(unassigned), box_in_page)) {
        float right = 0;
        for (const std::size_t block : row) {
            const Box& box = box_of(input, block);
            const bool joins = block != row.front() && box.x0 - right < widest_gap;
            if (!joins) pieces.emplace_back();
            right = joins ? std::fmax(right, box.x1) : box.x1;
            pieces.back().push_back(block);
        }
    }
    return pieces;
}

// Whether a piece goes on with the paragraph above it.
bool continues_below(const RefineInput& input, const Box& above, const Box& piece) {
    const float gap = piece.y0 - above.y1;
    const bool aligned = std::fabs(piece.x0 - above.x0) < 0.16f * input.page_width ||
                         std::fabs((piece.x0 + piece.x1) - (above.x0 + above.x1)) < 0.14f * input.page_width;
    return above.x1 >= piece.x0 && piece.x1 >= above.x0 && aligned && gap >= -0.2f * input.typical_height &&
           gap <= 0.9f * input.typical_height;
}

}  // namespace

BlockList collect_region_members(const RefineInput& input, const Box& region) {
    BlockList members;
    for (std::size_t i = 0; i < input.blocks.size(); ++i) {
        const Box& box = box_of(input, i);
        const float across = shared_length(region.x0, region.x1, box.x0, box.x1);
        if (across < 0.35f * box.width()) continue;
        const float height = box.height(), middle = box.center().y;
        if (shared_length(region.y0, region.y1, box.y0, box.y1) >= 0.45f * height ||
            (middle >= region.y0 - 0.15f * height && middle <= region.y1 + 0.15f * height))
            members.push_back(i);
    }
    return members;
}

std::vector<BlockGroup> group_region_blocks(const RefineInput& input, const LayoutRegion& region,
                                            const BlockList& members) {
    std::vector<BlockGroup> groups;
    for (BlockList& column : split_columns(input, members))
        for (BlockList& run : split_at_blank_space(input, std::move(column))) {
            const Box box = box_of_blocks(input, run);
            groups.push_back({region.label, region.role, std::move(run), box, region.score});
            classify_block_group(input, groups.back());
        }
    return groups;
}

std::vector<BlockGroup> consolidate_groups(const RefineInput& input, std::vector<BlockGroup> groups) {
    groups = merge_doubles(std::move(groups));
    std::ranges::stable_sort(groups, TotalOrder{}, [](const BlockGroup& group) { return group.box.y0; });
    std::vector<bool> claimed(input.blocks.size());
    for (BlockGroup& group : groups) {
        std::erase_if(group.blocks, [&](std::size_t block) { return claimed[block]; });
        for (const std::size_t block : group.blocks) claimed[block] = true;
    }
    std::erase_if(groups, [](const BlockGroup& group) { return group.blocks.empty(); });
    for (BlockGroup& group : groups) {
        group.box = box_of_blocks(input, group.blocks);
        classify_block_group(input, group);
    }
    return groups;
}

std::vector<BlockGroup> group_unassigned_blocks(const RefineInput& input,
                                                std::span<const BlockGroup> groups) {
    std::vector<bool> claimed(input.blocks.size());
    for (const BlockGroup& group : groups)
        for (const std::size_t block : group.blocks) claimed[block] = true;
    BlockList unassigned;
    for (std::size_t i = 0; i < claimed.size(); ++i)
        if (!claimed[i]) unassigned.push_back(i);

    constexpr std::ptrdiff_t look_back = 3;  // as many columns can go on at the same time
    std::vector<BlockGroup> stacked;
    for (const BlockList& piece : split_into_pieces(input, std::move(unassigned))) {
        const Box box = box_of_blocks(input, piece);
        const auto oldest = stacked.rbegin() + std::min(look_back, std::ssize(stacked));
        const auto above = std::find_if(stacked.rbegin(), oldest, [&](const BlockGroup& group) {
            return continues_below(input, group.box, box);
        });
        if (above == oldest) {
            stacked.push_back({"text", LayoutRole::Paragraph, piece, box, 0.75f});
        } else {
            above->blocks.insert(above->blocks.end(), piece.begin(), piece.end());
            above->box = united(above->box, box);
        }
    }
    for (BlockGroup& group : stacked) classify_block_group(input, group);
    return stacked;
}

}  // namespace lumora::layout
