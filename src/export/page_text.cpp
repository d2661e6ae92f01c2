#include "export/page_text.h"

#include <algorithm>
#include <span>

#include "base/text.h"
#include "layout/page_blocks.h"
#include "table/cell_lines.h"

namespace lumora {
namespace {

using layout::PageBlock;
using Paragraphs = std::vector<layout::ParagraphBlock>;

// Rows of a form stand side by side as well, but they are read across.
bool is_prose(const layout::BlockColumn& column) {
    return std::ranges::any_of(column.paragraphs, [](const auto& p) { return p.line_count >= 3; });
}

class PageReader {
  public:
    explicit PageReader(const Page& page) : page_(page), taken_(page.lines.size()) {}

    std::vector<TextPart> read() {
        const layout::SynthesizedPage synthesized =
            layout::synthesize_page_blocks(page_, {.has_page_image = false});
        std::vector<bool> placed(page_.tables.size());
        layout::for_each_block(synthesized.blocks, [&](const PageBlock& block) {
            if (const auto* table = std::get_if<layout::TableBlock>(&block)) leave_to(*table->table);
        });
        layout::for_each_block(synthesized.blocks, [&](const PageBlock& block) {
            if (const auto* table = std::get_if<layout::TableBlock>(&block)) {
                const auto number = static_cast<std::size_t>(table->table - page_.tables.data());
                placed[number] = true;
                parts_.push_back({table->top, {{}, number}});
            } else if (const auto* entry = std::get_if<layout::ParagraphEntry>(&block)) {
                add_lines({&entry->paragraph.box, 1}, entry->top);
            } else if (const auto* columns = std::get_if<layout::TwoColumnBlock>(&block)) {
                add_columns(*columns);
            }
        });
        add_rest();
        std::vector<TextPart> result;
        for (Part& part : parts_) result.push_back(std::move(part.text));
        for (std::size_t i = 0; i < placed.size(); ++i)
            if (!placed[i]) result.push_back({{}, i});
        return result;
    }

  private:
    struct Part {
        float top = 0;
        TextPart text;
    };

    // Lines whose text the table does not show stay in the page's text.
    void leave_to(const Table& table) {
        std::string shown;
        for (const TableCell& cell : table.cells) shown += without_spaces(cell.text) + '\n';
        for (std::size_t i = 0; i < taken_.size(); ++i) {
            const Line& line = page_.lines[i];
            const bool inside = std::ranges::any_of(table.cells, [&](const TableCell& cell) {
                return table::line_in_cell(page_.index, table.id, cell, line);
            });
            if (inside && shown.contains(without_spaces(line.text))) taken_[i] = true;
        }
    }

    void add_columns(const layout::TwoColumnBlock& block) {
        const bool across = block.kind == layout::TwoColumnKind::SideBySide && !block.goes_on &&
                            !std::ranges::all_of(block.columns, is_prose);
        std::vector<Box> all;
        for (const layout::BlockColumn& column : block.columns) {
            std::vector<Box> boxes;
            for (const layout::ParagraphBlock& paragraph : column.paragraphs) boxes.push_back(paragraph.box);
            if (!across) add_lines(boxes, block.top);
            all.insert(all.end(), boxes.begin(), boxes.end());
        }
        if (across) add_lines(all, block.top);
    }

    // The lines in the boxes as they are stored, row by row.
    void add_lines(std::span<const Box> boxes, float top) {
        const Line* before = nullptr;
        for (std::size_t i = 0; i < taken_.size(); ++i) {
            const Line& line = page_.lines[i];
            const Point center = polygon_center(line.polygon);
            if (taken_[i] || std::ranges::none_of(boxes, [&](const Box& b) { return b.contains(center); }))
                continue;
            taken_[i] = true;
            if (before && goes_on(*before, line))
                parts_.back().text.line += " " + line.text;
            else
                parts_.push_back({top, {line.text, {}}});
            before = &line;
        }
    }

    static bool goes_on(const Line& line, const Line& next) {
        const Box left = polygon_box(line.polygon), right = polygon_box(next.polygon);
        const float lower = std::min(left.height(), right.height());
        return lower > 0 && right.x0 >= left.x1 &&
               shared_length(left.y0, left.y1, right.y0, right.y1) >= 0.6f * lower;
    }

    // What no block shows goes where it stands on the page.
    void add_rest() {
        for (std::size_t i = 0; i < taken_.size(); ++i) {
            if (taken_[i]) continue;
            const float top = polygon_box(page_.lines[i].polygon).y0;
            const auto below = std::ranges::find_if(parts_, [&](const Part& part) { return part.top > top; });
            parts_.insert(below, {top, {page_.lines[i].text, {}}});
        }
    }

    const Page& page_;
    std::vector<bool> taken_;
    std::vector<Part> parts_;
};

}  // namespace

std::vector<TextPart> page_text(const Page& page) {
    return PageReader(page).read();
}

}  // namespace lumora
