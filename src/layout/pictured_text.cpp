#include "layout/pictured_text.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "layout/official_text.h"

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

TwoColumnBlock make_block(const ImageBlock& picture, const LineList& lines, const PageFrame& page,
                          const SynthesisContext& area) {
    Box text = lines.front()->box;
    for (const LineView* line : lines) text = united(text, line->box);
    const bool picture_first = picture.bbox.center().x < text.center().x;
    const float split = picture_first ? text.x0 : picture.bbox.x0;
    const auto all = static_cast<float>(area.content_width_twips);
    const float left = clamp_to((split - area.left_x) * area.twips_per_px, 0.1f * all, 0.9f * all);
    const std::uint64_t left_width = to_integer<std::uint64_t>(left);
    const std::uint64_t right_width = area.content_width_twips - left_width;

    BlockColumn image{.width_twips = picture_first ? left_width : right_width, .picture = picture};
    BlockColumn words{.width_twips = picture_first ? right_width : left_width};
    const SynthesisContext column =
        picture_first ? column_context(area, text.x0, std::max(area.right_x, text.x1), right_width)
                      : column_context(area, std::min(area.left_x, text.x0), split, left_width);
    words.paragraphs = build_paragraphs(lines, page, column);
    TwoColumnBlock block{.top = std::min(picture.top, text.y0)};
    block.columns.push_back(std::move(picture_first ? image : words));
    block.columns.push_back(std::move(picture_first ? words : image));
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
