#pragma once

#include "base/image.h"
#include "export/docx/format/model.h"
#include "export/docx/tables/table_measures.h"
#include "layout/page/page_blocks.h"
#include "preprocess/rules/ink_mask.h"

namespace lumora::docx {

// The page picture that cell borders and shading are read from.
struct TablePicture {
    const RgbImage& image;
    const preprocess::InkMaskImage& mask;  // build_red_ink_mask of the image
};

// Gives a cell the ground that it has on paper, "D9D9D9". On a dark one its text turns white.
void set_ground(Cell& cell, std::string fill);

// A recognised table as a table of the document: merged cells, column widths, alignment,
// borders and shading as printed, the user's own rules on top. `picture` may be null.
[[nodiscard]] Table write_docx_table(const TablePart& part, const TableMeasures& measures,
                                     const TablePicture* picture);

}  // namespace lumora::docx
