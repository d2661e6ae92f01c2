#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "export/docx/format/model.h"
#include "export/docx/typeset/numbering.h"
#include "layout/paragraphs/paragraph.h"
#include "store/records.h"

namespace lumora::docx {

// One paragraph of the page synthesis as a paragraph of the document. Call it in the order of
// the document: numbered lists go on from call to call.
[[nodiscard]] Paragraph build_docx_paragraph(const layout::ParagraphBlock& block, std::uint32_t text_width,
                                             DocxNumberingState& numbering);

// Appends a text as runs. Raised and lowered digits (m², H₂O) become ordinary ones with their
// position as style.
void append_text_runs(Paragraph& paragraph, std::string_view text, const RunStyle& style);

// The same with the style of each stretch. Where `runs` don't fit the text, all of it gets
// `style`. Line breaks in the text stay.
void append_styled_text(Paragraph& paragraph, std::string_view text, const RunStyle& style,
                        std::span<const layout::TextRun> runs);

// A part of a paragraph that begins at a place of its own.
struct TextPiece {
    std::size_t offset = 0;  // in its text
    std::int32_t position = 0;
    bool at_end = false;  // it ends there
};

struct CellText {
    Align align = Align::Left;
    std::vector<Line> lines;  // of the cell, in reading order; they bring bold and italic
    std::uint32_t font_size = 24;
    bool bold = false;
    std::int32_t line_spacing = 240;
    std::vector<std::vector<TextPiece>> pieces;  // of each paragraph, where some lie far apart
    std::vector<std::int32_t> gaps;              // between the paragraphs, in twips; others have none
    std::vector<std::optional<Align>> aligns;    // of paragraphs that stand otherwise than the others
};

// The paragraphs of a table cell, one for each segment of its text.
[[nodiscard]] std::vector<Paragraph> build_docx_text_paragraphs(std::span<const std::string_view> segments,
                                                                const CellText& cell);

// Empty, and so low that it only parts what stands around it.
[[nodiscard]] Paragraph spacer_paragraph(std::int32_t space_after);

}  // namespace lumora::docx
