#include "layout/paragraphs/paragraph_measures.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/percentile_of.h"
#include "table/record/regions.h"

namespace lumora::layout {
namespace {

std::vector<float> sorted_edges(std::span<const LineView* const> lines, float Box::*edge) {
    std::vector<float> edges;
    for (const LineView* line : lines) edges.push_back(line->box.*edge);
    std::ranges::sort(edges, TotalOrder{});
    return edges;
}

// Where the text begins: the edge furthest left that several lines share. Most may be indented.
float common_left(const std::vector<float>& lefts, float tolerance) {
    const std::size_t several = std::max<std::size_t>(lefts.size() / 10, 3);
    for (std::size_t i = 0; i + several < lefts.size() && i < lefts.size() / 5; ++i)
        if (lefts[i + several - 1] - lefts[i] <= tolerance) return lefts[i + several / 2];
    return lefts[lefts.size() / 5];
}

// Where lines end whose sentence goes on below: they are full, however few they are.
std::optional<float> end_of_full_lines(std::span<const LineView* const> lines) {
    std::vector<float> ends;
    for (std::size_t i = 1; i < lines.size(); ++i)
        if (lines[i]->begins_lower && lines[i]->box.y0 > lines[i - 1]->box.center().y)
            ends.push_back(lines[i - 1]->box.x1);
    if (ends.empty()) return std::nullopt;
    return percentile(std::move(ends), 0.5);
}

}  // namespace

TextRegions::TextRegions(const PageFrame& page) {
    for (const LayoutRegion& region : page.regions) {
        if (!table::is_text_role(region.role)) continue;
        const Box box = polygon_box(region.polygon);
        const bool in_margin = region.role == LayoutRole::Header || region.role == LayoutRole::Footer;
        const bool far_inside = (box.y0 > 0.2f * page.height && box.y1 < 0.8f * page.height) ||
                                (box.y0 < 0.7f * page.height && box.y1 > 0.3f * page.height);
        entries_.push_back(
            {box, in_margin && far_inside ? LayoutRole::Paragraph : region.role, region.score});
    }
}

TextRegions::Place TextRegions::place_of(const Box& line) const {
    Place place;
    float best = 0, best_special = 0;
    for (std::size_t i = 0; i < entries_.size(); ++i) {
        const Entry& entry = entries_[i];
        if (!entry.box.contains(line.center())) continue;
        if (!place.region || entry.score > best) {
            place.region = i;
            place.region_role = entry.role;
            best = entry.score;
        }
        if (entry.role != LayoutRole::Paragraph && (!place.role || entry.score > best_special)) {
            place.role = entry.role;
            best_special = entry.score;
        }
    }
    return place;
}

ParagraphMeasures::ParagraphMeasures(std::span<const LineView* const> lines, const PageFrame& page,
                                     const SynthesisContext& context)
    : body_height(context.line_height),
      width(context.in_column ? std::max(context.right_x - context.left_x, 100.0f) : page.width),
      twips_per_px(context.twips_per_px),
      extra_gap(context.extra_gap) {
    line_height = std::max(percentile_of(lines, 0.5, &LineView::height), 12.0f);
    const float least_left = context.in_column ? context.left_x : 0.05f * page.width;
    left = std::max(common_left(sorted_edges(lines, &Box::x0), 0.5f * line_height), least_left);
    // A few lines between tables may all be indented.
    if (lines.size() < 8) left = std::min(left, std::max(context.left_x, least_left));
    // A stamp or a note in the margin reaches further than the text.
    const std::vector<float> rights = sorted_edges(lines, &Box::x1);
    right = rights[rights.size() - 1 - rights.size() / 8];
    // Text set narrower than its page is justified at an edge of its own.
    const auto full = std::ranges::count_if(
        rights, [&](float line) { return std::fabs(line - right) <= 0.5f * line_height; });
    const float usual_right = context.in_column                        ? context.right_x
                              : full >= 8 && 3 * full >= ssize(rights) ? right
                                                                       : 0.8f * page.width;
    right = std::max(right, lines.size() < 8 ? context.right_x : std::min(context.right_x, usual_right));
    // Where no line goes on from the one above, and each ends elsewhere, they are short by themselves, and
    // none of them says where a full one would end.
    const std::optional<float> full_end = end_of_full_lines(lines);
    if (!context.in_column && full_end)
        right = std::max(right, std::min(*full_end, context.right_x));
    else if (!context.in_column && 3 * full < ssize(rights))
        right = std::max(right, page.width - left);
    justified_from = std::min(right, std::max(rights.back(), usual_right)) - 0.18f * width;
}

std::uint64_t ParagraphMeasures::twips(float distance, std::uint64_t most) const {
    // Limited before the conversion: the product can be out of any integer's range.
    const float exact = clamp_to(std::round(distance * twips_per_px), 0.0f, static_cast<float>(most));
    return std::min((to_integer<std::uint64_t>(exact) + 30) / 60 * 60, most);
}

Alignment ParagraphMeasures::alignment(std::span<const LineView* const> lines) const {
    const auto fills = [&](const LineView* line) { return line->box.x1 >= justified_from; };
    return std::ranges::any_of(lines.first(lines.size() - 1), fills) ? Alignment::Justify : Alignment::Left;
}

}  // namespace lumora::layout
