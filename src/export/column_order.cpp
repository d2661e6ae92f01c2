#include "export/column_order.h"

#include <algorithm>
#include <span>

#include "layout/page/page_blocks.h"

namespace lumora {
namespace {

using Paragraphs = std::vector<layout::ParagraphBlock>;

// Rows of a form stand side by side as well, but they are read across.
bool is_prose(const Paragraphs& paragraphs) {
    return std::ranges::any_of(paragraphs, [](const auto& p) { return p.line_count >= 3; });
}

// The boxes of the paragraphs of one block in columns, in reading order; empty for others.
std::vector<Box> column_boxes(const layout::PageBlock& block) {
    std::vector<Box> boxes;
    const auto add = [&](const Paragraphs& paragraphs) {
        for (const auto& paragraph : paragraphs) boxes.push_back(paragraph.box);
    };
    if (const auto* section = std::get_if<layout::ColumnSection>(&block)) {
        for (const layout::PageBlock& inner : section->blocks)
            if (const auto* entry = std::get_if<layout::ParagraphEntry>(&inner))
                boxes.push_back(entry->paragraph.box);
    } else if (const auto* columns = std::get_if<layout::TwoColumnBlock>(&block);
               columns && columns->kind == layout::TwoColumnKind::SideBySide &&
               std::ranges::all_of(columns->columns, [](const auto& c) { return is_prose(c.paragraphs); })) {
        for (const auto& column : columns->columns) add(column.paragraphs);
    }
    return boxes;
}

// Puts the lines that lie in the boxes next to each other, box by box, where the first stood.
void gather(std::vector<const Line*>& lines, std::span<const Box> boxes) {
    std::vector<std::vector<const Line*>> columns(boxes.size());
    std::vector<const Line*> others;
    std::size_t place = 0;
    for (const Line* line : lines) {
        const Point center = polygon_center(line->polygon);
        const auto box = std::ranges::find_if(boxes, [&](const Box& b) { return b.contains(center); });
        if (box == boxes.end()) {
            others.push_back(line);
            continue;
        }
        if (std::ranges::all_of(columns, [](const auto& c) { return c.empty(); })) place = others.size();
        columns[static_cast<std::size_t>(box - boxes.begin())].push_back(line);
    }
    std::vector<const Line*> gathered;
    for (const auto& column : columns) gathered.insert(gathered.end(), column.begin(), column.end());
    others.insert(others.begin() + static_cast<std::ptrdiff_t>(place), gathered.begin(), gathered.end());
    lines = std::move(others);
}

}  // namespace

std::vector<const Line*> lines_by_columns(const Page& page) {
    std::vector<const Line*> lines;
    for (const Line& line : page.lines) lines.push_back(&line);
    for (const layout::PageBlock& block : layout::synthesize_page_blocks(page).blocks)
        if (const std::vector<Box> boxes = column_boxes(block); !boxes.empty()) gather(lines, boxes);
    return lines;
}

}  // namespace lumora
