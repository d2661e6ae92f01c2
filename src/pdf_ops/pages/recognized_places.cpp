#include "pdf_ops/pages/recognized_places.h"

#include <algorithm>
#include <array>

#include "pdf_ops/redaction/burn_in.h"
#include "preprocess/page_way.h"
#include "preprocess/photograph.h"

namespace lumora::pdf_ops {
namespace {

// Whether a line along a side of `a` runs between the two.
bool are_apart(const Polygon& a, const Polygon& b) {
    for (std::size_t i = 0; i < a.size(); ++i) {
        const Point from = a[i], to = a[(i + 1) % a.size()];
        const Point normal{to.y - from.y, from.x - to.x};
        const auto reach = [&](const Polygon& polygon) {
            std::array<float, 4> along{};
            std::ranges::transform(polygon, along.begin(),
                                   [&](Point p) { return p.x * normal.x + p.y * normal.y; });
            return std::ranges::minmax(along);
        };
        const auto first = reach(a), second = reach(b);
        if (first.max < second.min || second.max < first.min) return true;
    }
    return false;
}

}  // namespace

RecognizedPlaces::RecognizedPlaces(const Page& page, const PageSlot& slot, preprocess::ImageSize photograph)
    : turned_{page.width, page.height},
      raw_(preprocess::raw_page_size(turned_, page.orientation, page.effective_skew_angle())),
      source_(raw_),
      sheet_(page.photographed_sheet),
      orientation_(page.orientation),
      skew_(page.effective_skew_angle()),
      quarter_turns_(slot.rotation),
      crop_(slot.crop) {
    if (!sheet_) return;
    raw_ = preprocess::flat_sheet_size(*sheet_);
    source_ = photograph;
}

std::optional<NormRect> RecognizedPlaces::on_page(const Box& box) const {
    if (!known()) return std::nullopt;
    Polygon corners = box_polygon(box);
    for (Point& corner : corners) {
        Point raw = preprocess::raw_page_point(corner, turned_, raw_, orientation_, skew_);
        if (sheet_) raw = preprocess::photographed_point(raw, *sheet_);
        corner = {raw.x / static_cast<float>(source_.width), raw.y / static_cast<float>(source_.height)};
    }
    const Box source = polygon_box(corners);
    return rotate_normalized_rect({source.x0, source.y0, source.x1, source.y1}, quarter_turns_, crop_);
}

Polygon RecognizedPlaces::on_picture(const NormRect& rect) const {
    Polygon corners = box_polygon({rect.x0, rect.y0, rect.x1, rect.y1});
    const SourceRect window = crop_.value_or(SourceRect{});
    for (Point& corner : corners) {
        for (int turn = 0; turn < (quarter_turns_ & 3); ++turn) corner = {corner.y, 1 - corner.x};
        Point raw{(window.x0 + corner.x * (window.x1 - window.x0)) * static_cast<float>(source_.width),
                  (window.y0 + corner.y * (window.y1 - window.y0)) * static_cast<float>(source_.height)};
        if (sheet_) raw = preprocess::flat_sheet_point(raw, *sheet_);
        corner = preprocess::processed_page_point(raw, raw_, turned_, orientation_, skew_);
    }
    return corners;
}

std::vector<CoveredArea> covered_areas(const Page& page, const PageSlot& slot,
                                       preprocess::ImageSize photograph) {
    std::vector<CoveredArea> areas;
    if (slot.redactions.empty()) return areas;
    const RecognizedPlaces places(page, slot, photograph);
    if (!places.known()) return {{box_polygon({-1e9f, -1e9f, 1e9f, 1e9f})}};
    for (const RedactionArea& area : slot.redactions)
        areas.push_back({places.on_picture(painted_rect(area.rect)), area.kind});
    if (slot.crop)  // wider than a straightened picture grows
        for (const NormRect& outside :
             {NormRect{-1, -1, 0, 2}, NormRect{1, -1, 2, 2}, NormRect{-1, -1, 2, 0}, NormRect{-1, 1, 2, 2}})
            areas.push_back({places.on_picture(outside)});
    return areas;
}

bool is_covered(const Box& box, std::span<const CoveredArea> areas) {
    const Polygon sides = box_polygon(box);
    return std::ranges::any_of(areas, [&](const CoveredArea& area) {
        return !are_apart(sides, area.place) && !are_apart(area.place, sides);
    });
}

void burn_covered_areas(RgbImage& picture, std::span<const CoveredArea> areas) {
    for (const CoveredArea& area : areas) burn_polygon_into_image(picture, area.place, area.kind);
}

}  // namespace lumora::pdf_ops
