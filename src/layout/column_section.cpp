#include "layout/column_section.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "layout/body_blocks.h"
#include "layout/newspaper_columns.h"

namespace lumora::layout {
namespace {

Box box_of(const PageBlock& block) {
    if (const auto* table = std::get_if<TableBlock>(&block)) return polygon_box(table->table->polygon);
    if (const auto* image = std::get_if<ImageBlock>(&block)) return image->bbox;
    return {};
}

// Whether the right column goes on where the left one ends. A long text does so in any case.
bool text_flows_on(const LineList& left, const LineList& right) {
    constexpr std::size_t long_text = 10;
    return std::min(left.size(), right.size()) >= long_text ||
           !std::string_view(".!?:;").contains(left.back()->text.back()) || right.front()->begins_lower;
}

void fit_into_column(TableBlock& table, const SynthesisContext& column) {
    const float share = polygon_box(table.table->polygon).width() / (column.right_x - column.left_x);
    table.width_twips = to_integer<std::uint64_t>(
        std::round(std::min(share, 1.0f) * static_cast<float>(column.content_width_twips)));
    table.alignment = Alignment::Center;
}

// The text between two pictures or tables of a column, and they themselves.
void add_column(LineList lines, std::vector<PageBlock> others, const BodyContext& column) {
    auto first = lines.cbegin();
    for (PageBlock& other : others) {
        const float top = block_top(other);
        const auto last = std::find_if(first, lines.cend(),
                                       [&](const LineView* line) { return line->box.center().y > top; });
        build_body_blocks({first, last}, column);
        first = last;
        if (auto* table = std::get_if<TableBlock>(&other)) fit_into_column(*table, column.text_area);
        column.blocks.push_back(std::move(other));
    }
    build_body_blocks({first, lines.cend()}, column);
}

}  // namespace

std::optional<ColumnSection> take_column_section(std::vector<LineView>& lines, std::vector<PageBlock>& others,
                                                 const PageFrame& page, const SynthesisContext& text_area) {
    std::vector<Box> boxes;
    for (const PageBlock& block : others) boxes.push_back(box_of(block));
    const auto columns = find_newspaper_columns(lines, boxes, page.width, text_area.line_height);
    if (!columns) return std::nullopt;

    const Box area = columns->box();
    const float split = columns->split_x();
    LineList left, right;
    for (const LineView& line : lines)
        if (area.contains(line.box.center())) (line.center_x() < split ? left : right).push_back(&line);
    for (LineList* column : {&left, &right})
        std::ranges::stable_sort(*column, {}, [](const LineView* line) { return line->box.y0; });
    if (!text_flows_on(left, right)) return std::nullopt;

    std::vector<PageBlock> left_others, right_others;
    std::erase_if(others, [&](PageBlock& block) {
        const Point center = box_of(block).center();
        if (!area.contains(center)) return false;
        (center.x < split ? left_others : right_others).push_back(std::move(block));
        return true;
    });

    const float gap = (columns->right.x0 - columns->left.x1) * text_area.twips_per_px;
    ColumnSection section{.column_spacing = to_integer<std::uint64_t>(std::round(std::max(gap, 0.0f))),
                          .top = area.y0};
    const std::uint64_t width =
        (text_area.content_width_twips - std::min(section.column_spacing, text_area.content_width_twips)) / 2;
    const auto add = [&](const Box& box, LineList& column, std::vector<PageBlock>& column_others) {
        const SynthesisContext context = column_context(text_area, box.x0, box.x1, width);
        add_column(std::move(column), std::move(column_others), {page, context, section.blocks});
    };
    add(columns->left, left, left_others);
    add(columns->right, right, right_others);
    std::erase_if(lines, [&](const LineView& line) { return area.contains(line.box.center()); });
    return section;
}

}  // namespace lumora::layout
