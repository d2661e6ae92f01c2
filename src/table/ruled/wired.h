#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "store/records.h"
#include "table/ruled/rules.h"

namespace lumora::table {

struct WiredTableResult {
    std::vector<Table> tables;               // from top to bottom, with texts
    std::vector<Box> free_horizontal_rules;  // long ones that belong to no table, without height
    std::vector<Box> dark_heads;             // headings in a dark band, above rows without column rules
};

// Finds the tables of a page that are drawn with rules. Lines and regions are in pixels of the picture
// that the rules were found in.
[[nodiscard]] WiredTableResult detect_wired_tables(const DrawnRules& drawn, const GrayImage& gray,
                                                   std::uint64_t page_index, std::span<const Line> lines,
                                                   std::span<const LayoutRegion> regions = {});

}  // namespace lumora::table
