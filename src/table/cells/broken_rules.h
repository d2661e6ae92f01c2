#pragma once

#include "base/image.h"
#include "store/records.h"

// Tables drawn with dashes or dots: the reader takes those for letters.
namespace lumora::table {

// Whether most sides of the cells are broken lines on the picture.
[[nodiscard]] bool has_broken_rules(const RgbImage& page, const Table& table);

// The page with paper where the sides of the table's cells are drawn.
[[nodiscard]] RgbImage erase_cell_sides(const RgbImage& page, const Table& table);

}  // namespace lumora::table
