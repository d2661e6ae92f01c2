/*
 * Finds the tables of a PDF page from its text and picture, and hands their cells on as fractions
 * of the page. find_text_tables builds a temporary Page in pixels out of the text lines, lets the
 * table recognizer work on it together with the picture, and passes the result to
 * list_table_cells, which divides by the page's size again.
 */
#include "pdf_ops/pages/text_tables.h"

#include <utility>

#include "table/recognize.h"

namespace lumora::pdf_ops {

std::vector<DetectionTable> list_table_cells(const Page& page) {
    const auto width = static_cast<float>(page.width), height = static_cast<float>(page.height);
    std::vector<DetectionTable> tables;
    for (const Table& table : page.tables) {
        // A table without cells still gets an entry, so the result keeps the order and number of
        // page.tables.
        DetectionTable& cells = tables.emplace_back();
        for (const TableCell& cell : table.cells) {
            const Box box = polygon_box(cell.polygon);
            cells.push_back({{box.x0 / width, box.y0 / height, box.x1 / width, box.y1 / height},
                             cell.row_idx,
                             cell.col_idx,
                             cell.row_span,
                             cell.col_span});
        }
    }
    return tables;
}

Result<std::vector<DetectionTable>> find_text_tables(std::span<const OcrDetectionLine> text,
                                                     RgbImage picture) {
    // The size has to be read before the picture is moved away further down.
    Page page{.width = picture.width(), .height = picture.height()};
    const auto width = static_cast<float>(page.width), height = static_cast<float>(page.height);
    const auto in_pixels = [&](const Box& box) {
        return Box{box.x0 * width, box.y0 * height, box.x1 * width, box.y1 * height};
    };
    for (const OcrDetectionLine& item : text) {
        Line& line = page.lines.emplace_back();
        line.polygon = box_polygon(in_pixels(item.bounds));
        line.text = item.text;
        line.score = 1;
        for (const auto& [word, bounds] : item.words) {
            const Box box = in_pixels({bounds[0], bounds[1], bounds[2], bounds[3]});
            // The word's index is the number of words already in the line, taken before this one
            // is added: 0 for the first, 1 for the second.
            line.words.push_back(
                {.span = WordSpan{line.words.size(), 1, box.x0, box.y0, box.x1, box.y1, word}});
        }
    }
    const preprocess::PagePicture drawn(std::move(picture));
    // A failure of the recognizer is returned to the caller here, before any cells are listed.
    page.tables = TRY(table::recognize_page_tables(nullptr, drawn, page.index, page.lines, {}));
    return list_table_cells(page);
}

}  // namespace lumora::pdf_ops
