#include "layout/page/pictured_text.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "layout/lines/row_geometry.h"
#include "layout/page/centered_rows.h"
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

// Whether someone signs here: the office stands above the signature, the name below it.
bool is_signature(const Box& picture, const std::vector<LineView>& lines, float line_height) {
    return std::ranges::any_of(lines, [&](const LineView& line) {
        const float middle = line.box.center().y;
        return middle > picture.y0 - 8 * line_height && middle < picture.y1 + 2 * line_height &&
               has_signature_cue(line);
    });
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

    TwoColumnBlock block{.top = std::min(picture.top, box_of(lines).y0)};
    float left = area.left_x;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const float right = i + 1 < parts.size() ? (parts[i].box.x1 + parts[i + 1].box.x0) / 2
                                                 : std::max(area.right_x, parts[i].box.x1);
        BlockColumn column;
        column.width_twips =
            to_integer<std::uint64_t>(std::round(std::max(right - left, 0.0f) * area.twips_per_px));
        if (parts[i].lines.empty()) {
            column.picture = picture;
        } else {
            const Box& text = parts[i].box;
            column.paragraphs =
                text_paragraphs(parts[i].lines, page,
                                column_context(area, text.x0, std::max(text.x1, right), column.width_twips));
            if (share_an_axis(parts[i].lines, area.line_height)) set_centered(column.paragraphs);
        }
        block.columns.push_back(std::move(column));
        left = right;
    }
    return block;
}

}  // namespace

void put_text_beside_pictures(std::vector<LineView>& lines, std::vector<PageBlock>& others,
                              const PageFrame& page, const SynthesisContext& text_area) {
    for (PageBlock& other : others) {
        const auto* picture = std::get_if<ImageBlock>(&other);
        if (!picture || picture->is_seal) continue;
        const LineList beside = lines_beside(picture->bbox, lines, text_area.line_height);
        if (beside.empty() || is_signature(picture->bbox, lines, text_area.line_height)) continue;
        other = make_block(*picture, beside, page, text_area);
        std::vector<LineView> rest;
        for (LineView& line : lines)
            if (std::ranges::find(beside, &line) == beside.end()) rest.push_back(std::move(line));
        lines = std::move(rest);
    }
}

}  // namespace lumora::layout
