#include "table/recognize.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "table/borderless.h"
#include "table/model_tables.h"
#include "table/red_cleanup.h"
#include "table/validation.h"
#include "table/wired.h"

namespace lumora::table {
namespace {

constexpr std::string_view log_target = "lumora_ocr::table";

WiredTableResult find_wired_tables(const RgbImage& processed, const RgbImage& oriented,
                                   std::uint64_t page_index, std::span<const Line> lines,
                                   std::span<const LayoutRegion> regions) {
    // Lines are in pixels of the processed image: an image of another size would not fit them.
    const bool same_size = processed.width() == oriented.width() && processed.height() == oriented.height();
    const auto cleaned = replace_red_pixels_from_processed(oriented, processed);
    const RgbImage& image = cleaned ? *cleaned : same_size ? oriented : processed;

    WiredTableResult result = detect_wired_tables(image, page_index, lines);
    std::erase_if(result.tables, [&](const Table& table) {
        const TableVerdict verdict = validate_table_candidate(table, true, regions);
        if (!verdict.accepted && log_enabled(LogLevel::Debug, log_target))
            log(LogLevel::Debug, log_target,
                fmt::format("Trang {}: Loại bảng có viền ứng viên '{}' (score={}, reason={})", page_index + 1,
                            table.id, verdict.score, verdict.reason));
        return !verdict.accepted;
    });
    return result;
}

}  // namespace

Result<std::vector<Table>> recognize_page_tables(LazySlanetModel& model, const RgbImage& processed_image,
                                                 const RgbImage& oriented_image, std::uint64_t page_index,
                                                 std::span<const Line> lines,
                                                 std::span<const LayoutRegion> layout_regions) {
    WiredTableResult wired =
        find_wired_tables(processed_image, oriented_image, page_index, lines, layout_regions);
    std::vector<Table> tables = std::move(wired.tables);
    add_borderless_tables({.index = page_index,
                           .width = static_cast<float>(processed_image.width()),
                           .height = static_cast<float>(processed_image.height()),
                           .lines = lines,
                           .regions = layout_regions,
                           .rules = wired.free_horizontal_rules},
                          tables);
    add_model_tables(model, processed_image, page_index, lines, layout_regions, tables);
    std::ranges::stable_sort(tables, TotalOrder{},
                             [](const Table& table) { return polygon_box(table.polygon).y0; });
    return tables;
}

}  // namespace lumora::table
