#include "layout/regions/refine.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/regions/refine_groups.h"
#include "table/cells/cell_pictures.h"
#include "table/model/placement.h"
#include "table/record/regions.h"

namespace lumora::layout {
namespace {

bool overlaps_any(const Box& box, std::span<const Box> others, float limit) {
    return std::ranges::any_of(others,
                               [&](const Box& other) { return table::overlap_ratio(box, other) > limit; });
}

// One region a table record, with the score of the model's own region there.
LayoutRegion table_region(const Box& table, std::span<const LayoutRegion> regions) {
    float best = 0;
    for (const LayoutRegion& region : regions)
        if (region.role == LayoutRole::Table &&
            table::overlap_ratio(polygon_box(region.polygon), table) > 0.3f)
            best = std::fmax(best, region.score);
    return {"", "table", LayoutRole::Table, box_polygon(table), best > 0 ? best : 0.98f};
}

// A header or footer whose text was not read still marks the page's edge.
bool stands_at_page_edge(const LayoutRegion& region, const Box& box, const RefineInput& input) {
    return (region.role == LayoutRole::Header || region.role == LayoutRole::Footer) &&
           (box.y0 > 0.86f * input.page_height || box.y1 < 0.1f * input.page_height);
}

// Most of a "picture" can be text that the lines already hold. The few words of a chart or a
// plan, spread over it, are part of the picture.
bool is_covered_by_text(const RefineInput& input, const Box& figure) {
    const BlockList members = collect_region_members(input, figure);
    if (members.empty()) return false;
    constexpr std::size_t shortest_word = 3;  // less can be read into any drawing
    if (members.size() == 1)
        return count_characters(input.blocks[members.front()].text) >= shortest_word &&
               box_of_blocks(input, members).height() / std::fmax(figure.height(), 1.0f) >= 0.55f;
    float text = 0;
    for (const std::size_t block : members) text += box_area(input.blocks[block].box);
    return text / std::max(box_area(figure), 1.0f) >= 0.2f;
}

bool keeps_region(const RefineInput& input, const LayoutRegion& region) {
    const Box box = polygon_box(region.polygon);
    switch (region.role) {
        case LayoutRole::Table:
            return input.tables.empty();
        case LayoutRole::Seal:
            return true;
        case LayoutRole::Figure:
            return region.label == manual_image_label || region.label == table::cell_picture_label ||
                   (!overlaps_any(box, input.tables, 0.3f) && !is_covered_by_text(input, box));
        default:
            return false;
    }
}

void sort_and_number(std::vector<LayoutRegion>& regions) {
    std::ranges::stable_sort(regions, [](const LayoutRegion& a, const LayoutRegion& b) {
        const Box one = polygon_box(a.polygon), other = polygon_box(b.polygon);
        const auto by_top = std::strong_order(one.y0, other.y0);
        return by_top != 0 ? by_top < 0 : TotalOrder{}(one.x0, other.x0);
    });
    for (std::size_t i = 0; i < regions.size(); ++i)
        regions[i].id = fmt::format("layout_{}_{}", regions[i].label, i);
}

}  // namespace

std::vector<LayoutRegion> refine_layout_regions(std::span<const LayoutRegion> regions,
                                                std::span<const Line> lines, std::span<const Table> tables,
                                                float page_width, float page_height) {
    if (!(page_width > 0) || !(page_height > 0)) return {regions.begin(), regions.end()};
    const RefineInput input = make_refine_input(lines, tables, page_width, page_height);

    std::vector<BlockGroup> groups;
    std::vector<LayoutRegion> without_text;
    for (const LayoutRegion& region : regions) {
        if (!table::is_text_role(region.role)) continue;
        const Box box = polygon_box(region.polygon);
        const BlockList members = collect_region_members(input, box);
        if (!members.empty())
            std::ranges::move(group_region_blocks(input, region, members), std::back_inserter(groups));
        else if (stands_at_page_edge(region, box, input) && !overlaps_any(box, input.tables, 0.55f))
            without_text.push_back(region);
    }
    groups = consolidate_groups(input, std::move(groups));
    std::ranges::move(group_unassigned_blocks(input, groups), std::back_inserter(groups));

    std::vector<LayoutRegion> result;
    for (const Box& table : input.tables) result.push_back(table_region(table, regions));
    std::vector<Box> group_boxes;
    for (const BlockGroup& group : groups) {
        result.push_back({"", group.label, group.role, box_polygon(group.box), group.score});
        group_boxes.push_back(group.box);
    }
    for (const LayoutRegion& region : without_text)
        if (!overlaps_any(polygon_box(region.polygon), group_boxes, 0.35f)) result.push_back(region);
    for (const LayoutRegion& region : regions)
        if (keeps_region(input, region)) result.push_back(region);
    sort_and_number(result);
    return result;
}

void refresh_layout_regions(Page& page) {
    if (page.layout_regions.empty()) return;
    page.layout_regions =
        refine_layout_regions(page.layout_regions, page.lines, page.tables, static_cast<float>(page.width),
                              static_cast<float>(page.height));
}

}  // namespace lumora::layout
