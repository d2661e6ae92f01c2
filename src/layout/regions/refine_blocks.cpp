#include "layout/regions/refine_blocks.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/model/page_zones.h"
#include "store/line_flags.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

bool lies_in_table(const Line& line, std::span<const Table> tables) {
    const Point center = polygon_center(line.polygon);
    return std::ranges::any_of(tables, [&](const Table& table) {
        return polygon_contains(table.polygon, center) ||
               std::ranges::any_of(table.cells, [&](const TableCell& cell) {
                   return polygon_contains(cell.polygon, center);
               });
    });
}

// The table's outline widened by the cells of its grid.
Box table_box(const Table& table) {
    Box box = polygon_box(table.polygon);
    for (const TableCell& cell : table.cells)
        if (cell.row_idx < table.rows && cell.col_idx < table.cols)
            box = united(box, polygon_box(cell.polygon));
    return box;
}

// An issuing body and the national motto read as one line become two blocks, far enough
// apart to be taken for two columns.
void add_motto_halves(RefineInput& input, const LineBlock& line, std::size_t motto) {
    const std::string_view left = trim(line.text.substr(0, motto));
    const std::string_view right = trim(line.text.substr(motto));
    const auto left_length = static_cast<float>(count_characters(left));
    const auto right_length = static_cast<float>(count_characters(right));
    const float width = input.page_width;

    const float share = clamp_to(left_length / std::max(left_length + right_length, 1.0f), 0.22f, 0.5f);
    const float by_text = line.box.width() * share * 0.92f + line.box.x0;
    const float split = std::fmin(std::fmax(by_text, 0.42f * width), 0.55f * width);
    const float gap = std::max(0.055f * width, 80.0f);

    const Box& box = line.box;
    if (!left.empty())
        input.blocks.push_back(
            {left, {box.x0, box.y0, std::fmax(split - gap, box.x0 + 20), box.y1}, line.height});
    if (!right.empty())
        input.blocks.push_back(
            {right, {std::fmin(split + gap, box.x1 - 20), box.y0, box.x1, box.y1}, line.height});
}

float typical_block_height(const std::vector<LineBlock>& blocks) {
    if (blocks.empty()) return 24;
    std::vector<float> heights;
    for (const LineBlock& block : blocks) heights.push_back(block.height);
    std::ranges::stable_sort(heights, TotalOrder{});
    return std::max(heights[heights.size() / 2], 12.0f);
}

}  // namespace

RefineInput make_refine_input(std::span<const Line> lines, std::span<const Table> tables, float page_width,
                              float page_height) {
    RefineInput input{.page_width = page_width, .page_height = page_height};
    for (const Table& table : tables) input.tables.push_back(table_box(table));
    for (const Line& line : lines) {
        const std::string_view text = trim(line.text);
        if (text.empty() || line.kind == LineKind::CellPrint || has_flag(line, flag::stamp) ||
            lies_in_table(line, tables))
            continue;
        const Box box = polygon_box(line.polygon);
        const LineBlock block{text, box, std::fmax(box.height(), 8.0f)};
        const auto motto =
            in_letterhead(box.y0, page_height) ? wording::find_motto_after_text(text) : std::nullopt;
        if (motto)
            add_motto_halves(input, block, *motto);
        else
            input.blocks.push_back(block);
    }
    input.typical_height = typical_block_height(input.blocks);
    return input;
}

Box box_of_blocks(const RefineInput& input, const BlockList& blocks) {
    Box box = input.blocks[blocks.front()].box;
    for (const std::size_t block : blocks) box = united(box, input.blocks[block].box);
    return box;
}

float box_area(const Box& box) {
    return box.width() * box.height();
}

}  // namespace lumora::layout
