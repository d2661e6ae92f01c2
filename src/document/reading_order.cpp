/*
 * Uses the blocks that the layout finds on a page to put its lines or paragraphs in order. For
 * lines, each block read by columns becomes a list of boxes, and gather() moves the lines in them
 * together; the cells of tables follow in the same way. For paragraphs, the columns of a block are
 * taken one after the other or grouped into rows. Both paths ask is_read_by_columns(), so they
 * agree on which blocks are read across.
 */
#include "document/reading_order.h"

#include <algorithm>
#include <span>

#include "base/rows.h"
#include "layout/page/page_blocks.h"

namespace lumora::document {
namespace {

using layout::ParagraphBlock;
using layout::TwoColumnBlock;
using layout::TwoColumnKind;

// Rows of a form stand side by side as well, but they are read across.
bool is_read_by_columns(const TwoColumnBlock& block) {
    // Three lines make a paragraph prose, and one such paragraph in either column is enough to
    // have the whole block read by columns.
    const auto has_prose = [](const layout::BlockColumn& column) {
        return std::ranges::any_of(column.paragraphs, [](const auto& p) { return p.line_count >= 3; });
    };
    return block.kind != TwoColumnKind::SideBySide || block.by_columns ||
           std::ranges::any_of(block.columns, has_prose);
}

// The boxes of the paragraphs and tables of one block in columns, in reading order; empty for others.
std::vector<Box> column_boxes(const layout::PageBlock& block) {
    std::vector<Box> boxes;
    // A block that is read across gives no boxes, so its lines keep the order in which the page
    // stores them.
    if (const auto* columns = std::get_if<TwoColumnBlock>(&block); columns && is_read_by_columns(*columns))
        for (const ParagraphBlock* paragraph : paragraphs_in_reading_order(*columns))
            boxes.push_back(paragraph->box);
    if (const auto* section = std::get_if<layout::ColumnSection>(&block))
        for (const layout::PageBlock& inner : section->blocks) {
            if (const auto* entry = std::get_if<layout::ParagraphEntry>(&inner))
                boxes.push_back(entry->paragraph.box);
            if (const auto* table = std::get_if<layout::TableBlock>(&inner))
                boxes.push_back(polygon_box(table->table->polygon));
        }
    return boxes;
}

// The cells of a table, row by row.
std::vector<Box> cell_boxes(const Table& table) {
    std::vector<Box> boxes;
    for (const TableCell& cell : table.cells) boxes.push_back(polygon_box(cell.polygon));
    return boxes;
}

// Puts the lines that lie in the boxes next to each other, box by box, where the first stood.
void gather(std::vector<const Line*>& lines, std::span<const Box> boxes) {
    std::vector<std::vector<const Line*>> columns(boxes.size());
    std::vector<const Line*> others;
    std::size_t place = 0;
    for (const Line* line : lines) {
        const Point center = polygon_center(line->polygon);
        // Where boxes overlap the first one takes the line, so each line comes out exactly once.
        const auto box = std::ranges::find_if(boxes, [&](const Box& b) { return b.contains(center); });
        if (box == boxes.end()) {
            others.push_back(line);
            continue;
        }
        // Set at the first line found in a box, before that line is added below. For a heading,
        // L1, R1, L2 and a footer, `others` ends as heading and footer, the place is 1, and the
        // result is heading, L1, L2, R1, footer.
        if (std::ranges::all_of(columns, [](const auto& c) { return c.empty(); })) place = others.size();
        columns[static_cast<std::size_t>(box - boxes.begin())].push_back(line);
    }
    std::vector<const Line*> gathered;
    for (const auto& column : columns) gathered.insert(gathered.end(), column.begin(), column.end());
    others.insert(others.begin() + static_cast<std::ptrdiff_t>(place), gathered.begin(), gathered.end());
    lines = std::move(others);
}

}  // namespace

std::vector<const Line*> lines_in_reading_order(const Page& page) {
    std::vector<const Line*> lines;
    for (const Line& line : page.lines) lines.push_back(&line);
    // Binding the range to a member of the returned page keeps that whole page alive through the
    // loop.
    for (const layout::PageBlock& block : blocks_in_reading_order(page).blocks)
        if (const std::vector<Box> boxes = column_boxes(block); !boxes.empty()) gather(lines, boxes);
    // A table in a column section has by now moved as one box; this pass orders the lines inside
    // it cell by cell.
    for (const Table& table : page.tables) gather(lines, cell_boxes(table));
    return lines;
}

layout::SynthesizedPage blocks_in_reading_order(const Page& page, bool is_excerpt) {
    return layout::synthesize_page_blocks(page, {.has_page_image = false, .is_excerpt = is_excerpt});
}

// The pointers lead into the block, which has to outlive them.
std::vector<const ParagraphBlock*> paragraphs_in_reading_order(const TwoColumnBlock& block) {
    std::vector<const ParagraphBlock*> paragraphs;
    for (const layout::BlockColumn& column : block.columns)
        for (const ParagraphBlock& paragraph : column.paragraphs) paragraphs.push_back(&paragraph);
    if (is_read_by_columns(block)) return paragraphs;
    std::vector<const ParagraphBlock*> across;
    const auto box_of = [](const ParagraphBlock* paragraph) -> const Box& { return paragraph->box; };
    for (const auto& row : group_into_rows(std::move(paragraphs), box_of))
        across.insert(across.end(), row.begin(), row.end());
    return across;
}

std::vector<ParagraphBlock> paragraphs_in_reading_order(const Page& page) {
    std::vector<ParagraphBlock> paragraphs;
    const layout::SynthesizedPage content = blocks_in_reading_order(page);
    // The paragraphs are copied, since `content` and what it holds end with this function.
    layout::for_each_block(content.blocks, [&](const layout::PageBlock& block) {
        if (const auto* entry = std::get_if<layout::ParagraphEntry>(&block))
            paragraphs.push_back(entry->paragraph);
        if (const auto* columns = std::get_if<TwoColumnBlock>(&block))
            for (const ParagraphBlock* paragraph : paragraphs_in_reading_order(*columns))
                paragraphs.push_back(*paragraph);
    });
    return paragraphs;
}

}  // namespace lumora::document
