/*
 * Builds the text regions of a page from its lines rather than from the model's boxes. Lines are
 * put into rows, rows are cut at wide gaps, and each piece joins a group above it or opens a new
 * one; at the end each group gets its label and role. The model's regions serve to keep groups
 * apart and to supply label, role and score. Groups point into the caller's lines and regions,
 * while the regions returned hold copies.
 */
#include "layout/regions/text_regions.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "base/percentile_of.h"
#include "base/text.h"
#include "layout/lines/row_geometry.h"
#include "layout/model/page_zones.h"
#include "table/record/regions.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

// Lines that make one region.
struct TextGroup {
    // Null if no text region of the model holds the lines. goes_on() compares it by address, so it
    // tells regions apart even if they look the same.
    const LayoutRegion* found = nullptr;  // by the model, around them
    LineList lines;
    Box box;
};

// The label may be a view into a region of the model, which is why make_text_regions() copies it
// into a string.
struct TextKind {
    std::string_view label;
    LayoutRole role;
};

constexpr TextKind header{"header", LayoutRole::Header}, footer{"footer", LayoutRole::Footer},
    text{"text", LayoutRole::Paragraph}, title{"doc_title", LayoutRole::Title},
    heading{"paragraph_title", LayoutRole::Heading};

// Goes by the wording and the place of the lines; else the model is right.
TextKind kind_of(const TextGroup& group, float width, float height) {
    const Box& box = group.box;
    const std::size_t lines = group.lines.size();
    // Place goes before wording for one or two lines. On a page 3508 high, a box that starts below
    // 3157 is a footer and one that ends above 280 is a header.
    if (lines <= 2 && box.y0 > 0.9f * height) return footer;
    if (lines <= 2 && box.y1 < 0.08f * height) return header;

    std::vector<std::string_view> texts;
    float width_sum = 0;
    for (const LineView* line : group.lines) {
        texts.push_back(line->text);
        width_sum += line->box.width();
    }
    // Needs a name of its own, since the facts keep a view of this string.
    const std::string joined = join(texts, " ");
    const TextFacts all = make_text_facts(joined);
    const bool centred =
        std::fabs(box.center().x - 0.5f * width) <= 0.12f * width && box.width() <= 0.78f * width;
    // Centred below the letterhead a body is the one that decides, not the one that writes.
    const bool writes = surely_names_office(all) && !(centred && !in_head(box.y0, height));
    // The limit on width keeps out text that runs across the page: on a page 2480 wide, a box must
    // be narrower than about 1537 to be a column of the letterhead.
    if (in_letterhead(box.y0, height) && box.width() < 0.62f * width && (writes || is_letterhead(all)))
        return header;
    // Long lines with small letters are running text, whatever the model calls them. This has to
    // come before the model's label is looked at.
    if (lines >= 3 && all.has_lower && width_sum / static_cast<float>(lines) > 0.5f * width) return text;

    const TextKind found = group.found ? TextKind{group.found->label, group.found->role} : text;
    // Short centred capitals become a title only if the model says so and they do not open a
    // section; otherwise they are a heading, even if the model saw plain text.
    if (lines <= 3 && centred && all.all_capitals)
        return !opens_section(all) && found.role == LayoutRole::Title ? title : heading;
    const bool titled = found.role == LayoutRole::Title || found.role == LayoutRole::Heading;
    // A title or heading of the model with small letters is believed only for a single line; with
    // more lines it becomes text.
    return titled && all.has_lower && lines != 1 ? text : found;
}

// The surest region around a line.
const LayoutRegion* region_around(const Box& line, std::span<const LayoutRegion> found) {
    // Of regions with the same score the first one stays, as a later one has to be strictly
    // better.
    const LayoutRegion* best = nullptr;
    for (const LayoutRegion& region : found)
        if (table::is_text_role(region.role) && holds(polygon_box(region.polygon), line) &&
            (!best || region.score > best->score))
            best = &region;
    return best;
}

// Whether a piece of a row goes on with the text above it.
bool goes_on(const TextGroup& above, const TextGroup& piece, float line_height, float page_width) {
    const Box &a = above.box, &b = piece.box;
    // Two pieces outside all regions of the model both have null here and may still join.
    if (above.found != piece.found) return false;
    // Negative where the boxes overlap in height, which counts as close enough.
    const float gap = b.y0 - a.y1;
    const bool aligned = std::fabs(b.x0 - a.x0) < 0.16f * page_width ||
                         std::fabs(b.center().x - a.center().x) < 0.07f * page_width;
    // Sharing some width is a must. Within a region of the model the edges need not line up and
    // the gap may be larger: for a line height of 50 it is 57.5 instead of 45.
    return a.x1 >= b.x0 && b.x1 >= a.x0 && (aligned || above.found) &&
           gap <= (above.found ? 1.15f : 0.9f) * line_height;
}

}  // namespace

bool holds(const Box& region, const Box& line) {
    const float reach = 0.15f * line.height(), middle = line.center().y;
    return shared_length(region.x0, region.x1, line.x0, line.x1) >= 0.35f * line.width() &&
           (shared_length(region.y0, region.y1, line.y0, line.y1) >= 0.45f * line.height() ||
            (middle >= region.y0 - reach && middle <= region.y1 + reach));
}

std::vector<LayoutRegion> make_text_regions(const std::vector<LineView>& lines,
                                            std::span<const LayoutRegion> found, float page_width,
                                            float page_height) {
    constexpr std::ptrdiff_t look_back = 3;  // as many columns can go on at the same time
    LineList all;
    for (const LineView& line : lines) all.push_back(&line);
    // The median keeps a few tall lines from widening all gaps, and the floor of 12 keeps tiny
    // ones from closing them.
    const float line_height = std::max(percentile_of(lines, 0.5, &LineView::height), 12.0f);
    const float column_gap = std::max(2 * line_height, 0.04f * page_width);

    std::vector<TextGroup> groups;
    for (const Row& row : build_rows(std::move(all)))
        for (LineList& piece : split_at_gaps(row.lines, column_gap)) {
            // Taken before the piece is moved away on the next line.
            const Box box = box_of(piece);
            TextGroup next{region_around(box, found), std::move(piece), box};
            // The search starts at the newest group. The minimum stops it at the first group while
            // there are fewer than three, and with none the range is empty, so the first piece
            // opens a group.
            const auto oldest = groups.rbegin() + std::min(look_back, std::ssize(groups));
            const auto above = std::find_if(groups.rbegin(), oldest, [&](const TextGroup& group) {
                return goes_on(group, next, line_height, page_width);
            });
            if (above == oldest) {
                groups.push_back(std::move(next));
                continue;
            }
            above->lines.insert(above->lines.end(), next.lines.begin(), next.lines.end());
            // The grown box is what the next piece is measured against, so a group extends
            // downwards row by row.
            above->box = united(above->box, next.box);
        }

    std::vector<LayoutRegion> regions;
    for (const TextGroup& group : groups) {
        const TextKind kind = kind_of(group, page_width, page_height);
        // The id stays empty here. Groups that the model did not find get a fixed score of 0.75.
        regions.push_back({"", std::string(kind.label), kind.role, box_polygon(group.box),
                           group.found ? group.found->score : 0.75f});
    }
    return regions;
}

}  // namespace lumora::layout
