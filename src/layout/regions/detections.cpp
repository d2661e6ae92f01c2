#include "layout/regions/detections.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <optional>

#include "base/numbers.h"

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

float area(const Box& box) {
    return box.width() * box.height();
}

struct Candidate {
    LayoutRegion region;
    Box box;
};

std::optional<Candidate> make_candidate(const Detection& row, float width, float height, std::size_t number) {
    const int index = std::max(to_integer<int>(row.class_index), 0);
    if (index >= static_cast<int>(classes.size())) return std::nullopt;
    const auto& [label, role] = classes[static_cast<std::size_t>(index)];

    const auto within = [](float value, float side) { return std::fmin(std::fmax(value, 0.0f), side); };
    const Box box{within(row.x0, width), within(row.y0, height), within(row.x1, width),
                  within(row.y1, height)};
    const bool large = box.x1 > box.x0 + min_side && box.y1 > box.y0 + min_side;
    const bool certain = row.score >= min_score(role);  // false for a score that is not a number
    if (!large || !certain) return std::nullopt;
    return Candidate{
        {fmt::format("layout_{}_{}", label, number), std::string(label), role, box_polygon(box), row.score},
        box};
}

bool same_object(const Box& a, const Box& b) {
    const float shared = shared_area(a, b);
    if (shared == 0) return false;
    return shared / (area(a) + area(b) - shared) > 0.5f;
}

}  // namespace

std::vector<LayoutRegion> regions_from_detections(std::span<const Detection> rows, std::uint32_t page_width,
                                                  std::uint32_t page_height) {
    std::vector<Candidate> candidates;
    for (const Detection& row : rows)
        if (auto candidate = make_candidate(row, static_cast<float>(page_width),
                                            static_cast<float>(page_height), candidates.size()))
            candidates.push_back(std::move(*candidate));
    std::ranges::stable_sort(candidates, [](const Candidate& a, const Candidate& b) {
        return TotalOrder{}(b.region.score, a.region.score);
    });

    std::vector<Candidate> accepted;
    for (Candidate& candidate : candidates) {
        const bool doubled = std::ranges::any_of(accepted, [&](const Candidate& stronger) {
            return stronger.region.role == candidate.region.role && same_object(stronger.box, candidate.box);
        });
        if (!doubled) accepted.push_back(std::move(candidate));
    }

    std::vector<LayoutRegion> regions;
    for (const Candidate& candidate : accepted) {
        const bool dropped = candidate.region.role == LayoutRole::Paragraph &&
                             std::ranges::any_of(accepted, [&](const Candidate& other) {
                                 return other.region.role == LayoutRole::Table &&
                                        shared_area(candidate.box, other.box) > 0.7f * area(candidate.box) &&
                                        other.region.score >= candidate.region.score - 0.1f;
                             });
        if (!dropped) regions.push_back(candidate.region);
    }
    return regions;
}

}  // namespace lumora::layout
