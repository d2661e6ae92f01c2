#pragma once

#include <span>
#include <string_view>

#include "layout/model/blocks.h"

namespace lumora::layout {

// Puts a text and a blank before that of a paragraph.
void put_before(ParagraphBlock& paragraph, std::string_view text, TextStyle style);

// Turns a list item into plain text that begins with its marker.
void write_out_marker(ParagraphBlock& item);

// "1. Họ và tên: ..." is a list item, "2. Sinh ngày: ...      Dân tộc: ..." with its tab is none. Makes
// items plain that such a neighbour counts on from, so that all numbers stand below each other.
void align_items_with_rows(std::span<PageBlock> blocks);

}  // namespace lumora::layout
