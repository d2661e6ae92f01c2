#pragma once

#include <algorithm>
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

    // Turns the lines that wait into paragraphs and empties the list. A paragraph that begins
    // higher than one before it, as in a second column, still follows it; a lone line, such as a
    // note in the margin, stands at its own height.
    void flush(LineList& pending) const {
        float top = 0;
        for (ParagraphBlock& paragraph : build_paragraphs(pending, page, text_area)) {
            const float own = paragraph.box.y0;
            const bool stands_apart = paragraph.line_count == 1 && own < top - 0.5f * paragraph.box.height();
            if (!stands_apart) top = std::max(top, own);
            add_paragraph(std::move(paragraph), stands_apart ? own : top);
        }
        pending.clear();
    }
};

// The text area of one column between two edges.
[[nodiscard]] inline SynthesisContext column_context(const SynthesisContext& text_area, float left,
                                                     float right, std::uint64_t width_twips) {
    const float pixels = std::max(right - left, 1.0f);
    return {width_twips, std::max(text_area.line_height, 10.0f),   left,
            right,       static_cast<float>(width_twips) / pixels, true};
}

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
