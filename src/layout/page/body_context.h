#pragma once

#include <algorithm>
#include <vector>

#include "base/numbers.h"
#include "layout/lines/line_view.h"
#include "layout/lines/row_geometry.h"
#include "layout/model/blocks.h"
#include "layout/paragraphs/paragraph_builder.h"

// What the builders of a page's text hand to each other.
namespace lumora::layout {

struct BodyContext {
    const PageFrame& page;
    const SynthesisContext& text_area;
    std::vector<PageBlock>& blocks;

    void add_paragraph(ParagraphBlock paragraph) const {
        const float top = paragraph.box.y0;
        blocks.push_back(ParagraphEntry{std::move(paragraph), top});
    }

    // What stands side by side in a row, parted by tabs.
    void add_row(const Row& row, bool keep_with_next = false) const {
        ParagraphBlock paragraph = row_paragraph(row.lines, text_area, row_indent(row.lines, text_area));
        paragraph.keep_with_next = keep_with_next;
        add_paragraph(std::move(paragraph));
    }

    // How far a place lies from the text's margin.
    [[nodiscard]] std::uint64_t twips_to(float x) const {
        return to_integer<std::uint64_t>(std::max(x - text_area.left_x, 0.0f) * text_area.twips_per_px);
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
            blocks.push_back(ParagraphEntry{std::move(paragraph), stands_apart ? own : top});
        }
        pending.clear();
    }
};

// The text area of one column between two edges.
[[nodiscard]] inline SynthesisContext column_context(const SynthesisContext& text_area, float left,
                                                     float right, std::uint64_t width_twips) {
    return {width_twips,
            text_area.line_height,
            left,
            right,
            static_cast<float>(width_twips) / (right - left),
            true,
            0,
            text_area.is_excerpt};
}

}  // namespace lumora::layout
