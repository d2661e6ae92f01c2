#include "table/model/model_tables.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "table/model/placement.h"
#include "words/word_records.h"

namespace lumora::table {
namespace {

// The region with room around all lines in it: where its edge cuts through text or runs
// close beside it, the model would miss the whole column.
Polygon grow_over_lines(const Polygon& region, std::span<const Line> lines) {
    constexpr float room = 12;
    const Box box = polygon_box(region);
    Box grown = box;
    for (const Line& line : lines) {
        const Box text = polygon_box(line.polygon);
        if (box.contains(text.center()))
            grown = united(grown, {text.x0 - room, text.y0 - room, text.x1 + room, text.y1 + room});
    }
    return box_polygon(grown);
}

std::vector<PixelRect> select_rects(const RgbImage& image, std::span<const Line> lines,
                                    std::span<const LayoutRegion> regions, std::span<const Table> found) {
    std::vector<PixelRect> rects;
    for (const LayoutRegion& region : regions) {
        if (region.role != LayoutRole::Table) continue;
        if (const auto rect = select_slanet_region_rect(grow_over_lines(region.polygon, lines), found,
                                                        image.width(), image.height()))
            rects.push_back(*rect);
    }
    if (rects.empty() && found.empty() && regions.empty())
        rects.push_back({0, 0, static_cast<int>(image.width()), static_cast<int>(image.height())});
    return rects;
}

bool cells_overlap(const Table& table) {
    std::vector<Box> boxes;
    for (const TableCell& cell : table.cells) {
        const Box box = polygon_box(cell.polygon);
        if (box.width() > 0 && box.height() > 0 && std::isfinite(box.width() * box.height()))
            boxes.push_back(box);
    }
    const auto overlaps_another = [&](const Box& box) {
        return std::ranges::any_of(boxes, [&](const Box& other) {
            const float smaller = std::min(box.width() * box.height(), other.width() * other.height());
            return &other != &box && shared_area(box, other) > 0.5f * smaller;
        });
    };
    const auto overlapping = std::ranges::count_if(boxes, overlaps_another);
    return overlapping >= 2 && 3 * overlapping >= std::ssize(boxes);
}

// A table that fills its whole page is none, but a picture may have been cut close to one.
bool has_sound_geometry(const Table& table, const RgbImage& page, bool may_fill_picture) {
    const Box box = polygon_box(table.polygon);
    const float page_area = static_cast<float>(page.width()) * static_cast<float>(page.height());
    const float area_limit = (may_fill_picture ? 1.1f : table.rows >= 8 ? 0.96f : 0.90f) * page_area;
    return table.rows >= 2 && table.cols >= 2 && table.cols < 64 && box.width() >= 100 &&
           box.height() >= 60 && box.width() * box.height() <= area_limit && !cells_overlap(table);
}

}  // namespace

void add_model_tables(LazySlanetModel& lazy_model, const RgbImage& image, std::uint64_t page_index,
                      std::span<const Line> lines, std::span<const LayoutRegion> regions,
                      std::vector<Table>& found) {
    const std::vector<PixelRect> rects = select_rects(image, lines, regions, found);
    const SlanetModel* model = rects.empty() ? nullptr : lazy_model.get();
    if (!model) return;
    const PixelRect whole{0, 0, static_cast<int>(image.width()), static_cast<int>(image.height())};
    for (std::size_t i = 0; i < rects.size(); ++i) {
        const PixelRect& rect = rects[i];
        std::vector<Line> inside;
        for (const Line& line : lines)
            if (auto moved = take_line_into_region(line, rect)) inside.push_back(std::move(*moved));
        if (!lines.empty() && inside.size() < 4) continue;

        const RgbImage part = rect == whole ? RgbImage() : cut_out(image, rect);
        auto table = recognize_table_structure(*model, rect == whole ? image : part, page_index, inside);
        if (!table) {
            log(LogLevel::Warn, "lumora_ocr::table",
                fmt::format("Trang {}: SLANet lỗi ở vùng ({}, {})–({}, {}): {}", page_index + 1, rect.x,
                            rect.y, rect.x + rect.width, rect.y + rect.height, table.error().with_causes()));
            continue;
        }
        if (!*table) continue;
        Table& candidate = **table;
        map_table(candidate, [&](Point p) {
            return Point{p.x + static_cast<float>(rect.x), p.y + static_cast<float>(rect.y)};
        });
        const Box box = polygon_box(candidate.polygon);
        const bool free = std::ranges::none_of(found, [&](const Table& other) {
            return overlap_ratio(box, polygon_box(other.polygon)) > 0.25f;
        });
        if (!free || !has_sound_geometry(candidate, image, rect == whole) ||
            !accept_slanet_table(candidate, lines, regions))
            continue;
        candidate.id = fmt::format("p{}-tbl-slanet-{}", page_index, i + 1);
        found.push_back(std::move(candidate));
    }
}

}  // namespace lumora::table
