#pragma once

#include <cstdint>
#include <span>

#include "store/records.h"
#include "words/text_cleaner.h"

// What follows on finding the tables of a page and reading their cells. Cells that the user
// edited keep their text in all of this.
namespace lumora::table {

// Whether the empty cells of a table are worth reading one by one. Tables without drawn
// cells have no pictures of cells to read.
[[nodiscard]] bool is_cell_ocr_eligible(const Table& table);

// Cleans the texts of the cells as those of lines; auto_text stays as it was read.
void clean_auto_cell_texts(const CleanerPatterns& patterns, std::uint64_t page_index, std::span<Table> tables,
                           float threshold);

}  // namespace lumora::table
