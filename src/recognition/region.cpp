/*
 * Reads one part of a page: it is cut out, its text recognized, blank and grazed lines dropped,
 * and tables built if the request asks for them. Until then all coordinates are those of the part;
 * recognize_region shifts them to the page at the end, and cleans the texts. Lines and tables get
 * ids built from the request's name, which keeps them apart from others on the page. A failing
 * step ends the reading with its error.
 */
#include "recognition/region.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/percentile_of.h"
#include "base/text.h"
#include "recognition/tables.h"
#include "table/cells/cell_lines.h"
#include "table/cells/cell_ocr.h"
#include "words/word_records.h"

namespace lumora::recognition {
namespace {

// A table that leads to nothing but one row and one column is a frame around text.
bool is_frame(const Table& table) {
    // Both counts must be below 2: one row with two columns is still a table.
    return table.rows < 2 && table.cols < 2;
}

// The lines of cells name their table.
void rename_table(Table& table, std::string id, std::uint64_t page_index, std::vector<Line>& lines) {
    // Both prefixes are built before table.id changes, as the lines still carry the old one. What
    // follows the prefix in a line's id stays as it is.
    const std::string old_start = table::cell_line_prefix(page_index, table.id, "");
    const std::string new_start = table::cell_line_prefix(page_index, id, "");
    const std::size_t common = old_start.size() - 1;  // without the "-" after the empty id of a cell
    for (Line& line : lines)
        if (line.id.starts_with(old_start.substr(0, common)))
            line.id.replace(0, common, new_start.substr(0, new_start.size() - 1));
    table.id = std::move(id);
    table.source = TableSource::User;
}

Result<RecognizedRegion> read_tables(const Models& models, const preprocess::PagePicture& part,
                                     const RegionRequest& request, std::vector<Line> lines,
                                     const Task& task) {
    RecognizedRegion result{std::move(lines), {}};
    result.tables = TRY(recognize_tables(models, {request.page_index, part, true}, result.lines, task));
    for (const Table& table : result.tables) {
        if (!is_frame(table)) continue;
        for (Line& line : result.lines)
            if (std::ranges::any_of(table.cells, [&](const TableCell& cell) {
                    return table::line_in_cell(request.page_index, table.id, cell, line);
                }))
                line.kind = LineKind::Print;
    }
    // Frames go before the numbering, so that the ids run without gaps: with the name "r1",
    // "r1-table-0", then "r1-table-1". If nothing but frames was found, the request fails.
    std::erase_if(result.tables, is_frame);
    if (result.tables.empty())
        return fail("Không nhận dạng được hàng và cột trong khung. Hãy khoanh trọn bảng.");
    for (std::size_t i = 0; i < result.tables.size(); ++i)
        rename_table(result.tables[i], fmt::format("{}-table-{}", request.name, i), request.page_index,
                     result.lines);
    return result;
}

}  // namespace

void drop_grazed_lines(std::vector<Line>& lines, std::uint32_t height) {
    constexpr float far_lower = 0.65f;
    // Lines are taken to be whole, and reach out of the part.
    const auto seen = [bottom = static_cast<float>(height)](const Line& line) {
        const Box box = polygon_box(line.polygon);
        return std::min(box.y1, bottom) - std::max(box.y0, 0.0f);
    };
    // A single line has nothing to be compared with and stays, even if it touches the edge.
    if (lines.size() < 2) return;
    // A high percentile rather than the middle, so that low pieces don't pull the measure down.
    // With heights of 40, 40 and 15 it is 40; the limit is then 26, and the 15 goes if it touches
    // the upper or lower edge.
    const float usual = percentile_of(lines, 0.8, seen);  // the line may come in pieces
    std::erase_if(lines, [&](const Line& line) {
        const Box box = polygon_box(line.polygon);
        const bool at_edge = box.y0 < 1 || box.y1 > static_cast<float>(height) - 1;
        return at_edge && seen(line) < far_lower * usual;
    });
}

Result<RecognizedRegion> recognize_region(const Models& models, const RgbImage& page,
                                          const RegionRequest& request, const Task& task) {
    const preprocess::PagePicture part = cut_out(page, request.region);
    const OneOcrEngine engine = TRY(models.engine());
    std::vector<Line> lines = TRY(engine.recognize_with_typography(part, request.page_index, task));
    std::erase_if(lines, [](const Line& line) { return is_blank(line.text); });
    // Blank lines are gone by now and can't distort the usual height.
    drop_grazed_lines(lines, part.gray.height());
    RecognizedRegion result;
    // A table is looked for even when no lines were read; for text, that is an error.
    if (request.content == RegionContent::Table)
        result = TRY(read_tables(models, part, request, std::move(lines), task));
    else if (lines.empty())
        return fail("Không tìm thấy chữ trong khung đã chọn");
    else
        result.lines = std::move(lines);

    const auto to_page = [&](Point p) {
        return Point{p.x + static_cast<float>(request.region.x), p.y + static_cast<float>(request.region.y)};
    };
    for (std::size_t i = 0; i < result.lines.size(); ++i) {
        Line& line = result.lines[i];
        // Lines in cells keep the id that names their table. The index counts them too, so the
        // numbers of the other lines may have gaps.
        if (line.kind != LineKind::CellPrint)
            line.id = fmt::format("p{}-{}-{}", request.page_index, request.name, i);
        map_line(line, to_page);
        clean_ocr_lines(models.cleaner(), line, request.threshold);
    }
    for (Table& table : result.tables) map_table(table, to_page);
    // Cells hold a text of their own, which the cleaning of the lines doesn't reach.
    table::clean_auto_cell_texts(models.cleaner(), request.page_index, result.tables, request.threshold);
    return result;
}

}  // namespace lumora::recognition
