#pragma once

#include <vector>

#include "layout/paragraphs/paragraph_measures.h"
#include "wording/list_marker.h"

// Paragraphs that can take several lines: body text and list items.
namespace lumora::layout {

struct PlacedLine {
    const LineView* view = nullptr;
    TextRegions::Place place;
    bool own_row = false;  // begins a paragraph, whatever it looks like
};

struct ParagraphFlow {
    std::vector<PlacedLine> lines;  // in reading order
    ParagraphMeasures measures;
    float page_width = 0;
    std::uint64_t content_width_twips = 0;
    bool in_column = false;
    float left_x = 0, right_x = 0;  // of the page's text

    [[nodiscard]] const LineView& line(std::size_t i) const { return *lines[i].view; }
    [[nodiscard]] const LineView* line_after(std::size_t i) const {
        return i + 1 < lines.size() ? lines[i + 1].view : nullptr;
    }
};

// Whether a line that looks like a heading is only the first line of a paragraph:
// "Điều 1. Công bố kèm theo Quyết định này Danh mục" with more text at the margin below.
[[nodiscard]] bool sentence_goes_on(const ParagraphFlow& flow, std::size_t i);

// Whether the line begins where a neighbour does and lies off the middle of the text: it is
// not centred then, even if it happens to lie near the middle of the page.
[[nodiscard]] bool is_left_aligned(const ParagraphFlow& flow, std::size_t i);

// "Mẫu số 01", "TỔNG SỐ: 12", who wrote an article: short, and against the right margin.
[[nodiscard]] bool stands_at_right(const ParagraphFlow& flow, const Box& line);

// "---- HẾT ----": far from both margins, and as far from one as from the other.
[[nodiscard]] bool stands_in_the_middle(const ParagraphFlow& flow, const Box& line);

// Both begin at line `i` and leave it at the first line that they didn't take.
[[nodiscard]] ParagraphBlock take_body_paragraph(const ParagraphFlow& flow, std::size_t& i);
[[nodiscard]] ParagraphBlock take_list_item(const ParagraphFlow& flow, const wording::ListMarker& marker,
                                            std::size_t& i);

}  // namespace lumora::layout
