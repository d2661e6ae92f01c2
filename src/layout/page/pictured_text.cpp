#include "layout/page/pictured_text.h"

#include <algorithm>

#include "layout/lines/row_geometry.h"
#include "layout/page/centered_rows.h"
#include "layout/page/header_block.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

// The lines at the height of the picture, when they are several and all on one side of it.
LineList lines_beside(const Box& picture, const std::vector<LineView>& lines, float line_height) {
    constexpr std::size_t fewest = 2;
    const float reach = 0.5f * line_height;
    LineList beside;
    for (const LineView& line : lines) {
        const float middle = line.box.center().y;
        if (middle > picture.y0 - reach && middle < picture.y1 + reach) beside.push_back(&line);
    }
    const auto on_right = [&](const LineView* line) { return line->box.x0 > picture.x1 - reach; };
    const auto on_left = [&](const LineView* line) { return line->box.x1 < picture.x0 + reach; };
    const bool one_side = std::ranges::all_of(beside, on_right) || std::ranges::all_of(beside, on_left);
    return one_side && beside.size() >= fewest ? beside : LineList();
}

// A name, an address, the number of an invoice: lines that each begin anew.
std::vector<ParagraphBlock> text_paragraphs(const LineList& lines, const PageFrame& page,
                                            const SynthesisContext& column) {
    if (std::ranges::any_of(lines, [](const LineView* line) { return line->begins_lower; }))
        return build_paragraphs(lines, page, column);
    std::vector<ParagraphBlock> paragraphs;
    for (const LineView* line : in_column_order(lines))
        std::ranges::move(build_paragraphs({&line, 1}, page, column), std::back_inserter(paragraphs));
    return paragraphs;
}

TwoColumnBlock make_block(const ImageBlock& picture, const LineList& lines, const PageFrame& page,
                          const SynthesisContext& area) {
    struct Part {
        Box box;
        LineList lines;  // none: the picture
    };
    std::vector<Part> parts{{picture.bbox, {}}};
    for (LineList& group : split_at_gaps(lines, 0.03f * page.width))
        parts.push_back({box_of(group), std::move(group)});
    std::ranges::stable_sort(parts, {}, [](const Part& part) { return part.box.x0; });

    const float right = std::max(area.right_x, parts.back().box.x1);
    std::vector<float> ends;
    for (std::size_t i = 1; i < parts.size(); ++i)
        ends.push_back(((parts[i - 1].box.x1 + parts[i].box.x0) / 2 - area.left_x) / (right - area.left_x));
    TwoColumnBlock block{.columns = make_columns(ends, area.content_width_twips),
                         .top = std::min(picture.top, box_of(lines).y0)};
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const auto& [text, own] = parts[i];
        BlockColumn& column = block.columns[i];
        if (own.empty()) {
            column.picture = picture;
            continue;
        }
        const float end = i < ends.size() ? area.left_x + ends[i] * (right - area.left_x) : right;
        column.paragraphs =
            text_paragraphs(own, page, column_context(area, text.x0, end, column.width_twips));
        if (share_an_axis(own, area.line_height)) set_centered(column.paragraphs);
    }
    return block;
}

}  // namespace

void put_text_beside_pictures(std::vector<LineView>& lines, std::vector<PageBlock>& others,
                              const PageFrame& page, const SynthesisContext& text_area) {
    for (PageBlock& other : others) {
        const auto* picture = std::get_if<ImageBlock>(&other);
        if (!picture || !picture->shows_text) continue;
        const LineList beside = lines_beside(picture->bbox, lines, text_area.line_height);
        if (beside.empty()) continue;
        other = make_block(*picture, beside, page, text_area);
        std::erase_if(lines,
                      [&](const LineView& line) { return std::ranges::find(beside, &line) != beside.end(); });
    }
}

}  // namespace lumora::layout
