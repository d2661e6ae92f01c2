#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "layout/page/page_blocks.h"
#include "store/records.h"

namespace lumora::docx {

// What stands of a table on one page.
struct TablePart {
    const Page* page = nullptr;
    const layout::TableBlock* block = nullptr;
    float twips_a_pixel = 0;
};

// In twips, but for the line spacing.
struct TableMeasures {
    std::vector<std::uint32_t> widths;  // of the columns
    std::uint32_t side_margin = 80;     // between the rules and the text of a cell
    std::uint32_t paragraph_gap = 0;    // the usual one within a cell
    std::uint32_t line_spacing = 240;   // 240ths of a line
    bool whole_rows = false;            // no page ends inside a row
};

// A table that may go on over several pages, as on paper: its columns, in which the texts of the
// cells break into the same lines, and how high those stand.
[[nodiscard]] TableMeasures measure_table(std::span<const TablePart> parts);

// In 240ths of a line, from the distances between lines in twips. There must be one.
[[nodiscard]] std::uint32_t find_line_spacing(const std::vector<float>& steps, std::uint64_t font_size);

// Rounded, and never below 0.
[[nodiscard]] std::uint32_t whole_points(float twips);

}  // namespace lumora::docx
