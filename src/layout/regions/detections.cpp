#include "layout/regions/detections.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <optional>

#include "base/numbers.h"
#include "layout/model/page_zones.h"

namespace lumora::layout {
namespace {

struct LabelRole {
    std::string_view label;
    LayoutRole role;
};

// By class number of the model.
constexpr std::array<LabelRole, 23> classes{{
    {"paragraph_title", LayoutRole::Heading},
    {"image", LayoutRole::Figure},
    {"text", LayoutRole::Paragraph},
    {"number", LayoutRole::Paragraph},
    {"abstract", LayoutRole::Paragraph},
    {"content", LayoutRole::Paragraph},
    {"figure_title", LayoutRole::Heading},
    {"formula", LayoutRole::Unknown},
    {"table", LayoutRole::Table},
    {"table_title", LayoutRole::Heading},
    {"reference", LayoutRole::Unknown},
    {"doc_title", LayoutRole::Title},
    {"footnote", LayoutRole::Footer},
    {"header", LayoutRole::Header},
    {"algorithm", LayoutRole::Unknown},
    {"footer", LayoutRole::Footer},
    {"seal", LayoutRole::Seal},
    {"chart_title", LayoutRole::Heading},
    {"chart", LayoutRole::Figure},
    {"formula_number", LayoutRole::Unknown},
    {"header_image", LayoutRole::Figure},
    {"footer_image", LayoutRole::Figure},
    {"aside_text", LayoutRole::Paragraph},
}};

constexpr float min_side = 5;  // a region must be wider and higher than this

float min_score(LayoutRole role) {
    switch (role) {
        case LayoutRole::Table:
        case LayoutRole::Seal:
            return 0.3f;
        case LayoutRole::Figure:
            return 0.45f;
        default:
            return 0.4f;
    }
}

std::optional<LayoutRegion> make_region(const Detection& row, float width, float height, std::size_t number) {
    const int index = std::max(to_integer<int>(row.class_index), 0);
    if (index >= static_cast<int>(classes.size())) return std::nullopt;
    const auto& [label, role] = classes[static_cast<std::size_t>(index)];

    const auto within = [](float value, float side) { return std::fmin(std::fmax(value, 0.0f), side); };
    const Box box{within(row.x0, width), within(row.y0, height), within(row.x1, width),
                  within(row.y1, height)};
    const bool large = box.x1 > box.x0 + min_side && box.y1 > box.y0 + min_side;
    const bool certain = row.score >= min_score(role);  // false for a score that is not a number
    if (!large || !certain) return std::nullopt;
    return LayoutRegion{fmt::format("layout_{}_{}", label, number), std::string(label), role,
                        box_polygon(box), row.score};
}

bool same_object(const LayoutRegion& a, const LayoutRegion& b) {
    const Box one = polygon_box(a.polygon), other = polygon_box(b.polygon);
    const float shared = shared_area(one, other);
    return a.role == b.role && shared > 0.5f * (box_area(one) + box_area(other) - shared);
}

}  // namespace

std::vector<LayoutRegion> regions_from_detections(std::span<const Detection> rows, std::uint32_t page_width,
                                                  std::uint32_t page_height) {
    std::vector<LayoutRegion> candidates, accepted;
    for (const Detection& row : rows)
        if (auto region = make_region(row, static_cast<float>(page_width), static_cast<float>(page_height),
                                      candidates.size()))
            candidates.push_back(std::move(*region));
    std::ranges::stable_sort(candidates, [](const LayoutRegion& a, const LayoutRegion& b) {
        return TotalOrder{}(b.score, a.score);
    });
    for (LayoutRegion& candidate : candidates)
        if (std::ranges::none_of(accepted,
                                 [&](const LayoutRegion& other) { return same_object(other, candidate); }))
            accepted.push_back(std::move(candidate));

    const std::vector<LayoutRegion> all = accepted;
    std::erase_if(accepted, [&](const LayoutRegion& region) {
        const Box box = polygon_box(region.polygon);
        return region.role == LayoutRole::Paragraph &&
               std::ranges::any_of(all, [&](const LayoutRegion& other) {
                   return other.role == LayoutRole::Table &&
                          shared_area(box, polygon_box(other.polygon)) > 0.7f * box_area(box) &&
                          other.score >= region.score - 0.1f;
               });
    });
    return accepted;
}

}  // namespace lumora::layout
