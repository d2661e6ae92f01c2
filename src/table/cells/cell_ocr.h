#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/image.h"
#include "base/task.h"
#include "ocr/engine.h"
#include "store/records.h"
#include "words/text_cleaner.h"

// Reads the cells of a table once more, each cut out of the page on its own.
//
// A cell in which something was read gets its text, auto_text and score; every other one
// keeps what it had. The lines come back as well, in page pixels, with ids that name their
// cell ("p{page}-t{table id}-c{cell id}-{n}") and the kind "cell_print". A cancelled task leaves
// cells as they were.
namespace lumora::table {

// `former`: what was read before. It shows which cells hold turned text.
[[nodiscard]] std::vector<Line> ocr_table_cells(std::string_view table_id, std::span<TableCell> cells,
                                                const RgbImage& page_image, const OneOcrEngine& engine,
                                                std::uint64_t page_index, const Task& task = {},
                                                std::span<const Line> former = {});

// Reads the cells without text only. `page_lines` show how high the page's text is.
[[nodiscard]] std::vector<Line> gather_cell_ocr_lines(Table& table, const RgbImage& page_image,
                                                      const OneOcrEngine& engine, std::uint64_t page_index,
                                                      std::span<const Line> page_lines,
                                                      const Task& task = {});

// Cleans the texts of cells that nobody edited as those of lines; auto_text stays as it was read.
void clean_auto_cell_texts(const CleanerPatterns& patterns, std::uint64_t page_index, std::span<Table> tables,
                           float threshold);

}  // namespace lumora::table
