#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "preprocess/page_picture.h"
#include "store/records.h"
#include "words/text_cleaner.h"

// What follows on finding the tables of a page and reading their cells. Cells that the user
// edited keep their text in all of this.
namespace lumora::table {

// Whether the empty cells of a table are worth reading one by one. Tables without drawn
// cells have no pictures of cells to read.
[[nodiscard]] bool is_cell_ocr_eligible(const Table& table);

// Removes lines without ink behind them, and what was read out of seals, from the lines of
// cells. A cell that loses lines gets the text of those that remain.
void fill_cells_from_cell_ocr_lines(const preprocess::PagePicture& page,
                                    std::span<const LayoutRegion> regions, std::span<Table> tables,
                                    std::vector<Line>& cell_lines, std::uint64_t page_index);

// Cleans the texts of the cells as those of lines; auto_text stays as it was read.
void clean_auto_cell_texts(const CleanerPatterns& patterns, std::uint64_t page_index, std::span<Table> tables,
                           float threshold);

}  // namespace lumora::table
