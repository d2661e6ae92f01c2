#pragma once

#include <vector>

#include "layout/line_view.h"
#include "layout/page_blocks.h"
#include "layout/paragraph_builder.h"

// What the builders of a page's text hand to each other.
namespace lumora::layout {

struct BodyContext {
    const PageFrame& page;
    const SynthesisContext& text_area;
    std::vector<PageBlock>& blocks;

    void add_paragraph(ParagraphBlock paragraph, float top) const {
        blocks.push_back(ParagraphEntry{std::move(paragraph), top});
    }

    // Turns the lines that wait into paragraphs and empties the list.
    void flush(LineList& pending) const {
        for (ParagraphBlock& paragraph : build_paragraphs(pending, page, text_area)) {
            const float top = paragraph.box.y0;
            add_paragraph(std::move(paragraph), top);
        }
        pending.clear();
    }
};

// One visual line of the page, from left to right.
struct Row {
    LineList lines;                     // never empty
    bool is_exam = false;               // of an exam: becomes a paragraph of its own
    float center_y = 0;                 // of an exam row
    bool is_centered = false;           // part of a centred title
    std::optional<float> column_split;  // the middle of a gap that separates two columns

    [[nodiscard]] Box box() const {
        Box box = lines.front()->box;
        for (const LineView* line : lines) box = united(box, line->box);
        return box;
    }
};

}  // namespace lumora::layout
