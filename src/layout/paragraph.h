#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "layout/text_runs.h"
#include "store/records.h"

// Paragraphs for a word processor. Widths, indents and spacing are in twips (1/20 point),
// font sizes in half-points, line spacing in 240ths of a line, boxes in page pixels.
namespace lumora::layout {

enum class Alignment : std::uint8_t { Left, Center, Right, Justify };

// How a word processor numbers a list item.
enum class ListKind : std::uint8_t { Bullet, Decimal, LowerLetter, UpperRoman, None = 255 };

// Stands for some bytes of the text: a wide blank, or a row of dots or underscores.
struct Tab {
    enum class Filling { None, Dots, Line };
    std::uint64_t begin = 0;
    std::uint64_t end = 0;
    std::uint64_t position = 0;  // twips from the margin
    Filling filling = Filling::None;
    bool at_end = false;  // what follows ends at the position instead of beginning there
    bool operator==(const Tab&) const = default;
};

// The defaults are those of a plain paragraph of one line.
struct ParagraphBlock {
    std::optional<std::uint64_t> heading_level;  // 0 a title, 1 a heading; none for other text
    std::string text;                            // without the marker of a list item
    std::vector<TextRun> runs;                   // see runs_apply(); empty: all in bold and italic below
    std::optional<std::string> list_marker;      // as written: "1.", "a)", "•"
    std::vector<Tab> tabs;                       // from left to right
    std::uint64_t hanging_indent = 0;
    std::uint64_t marker_indent = 0;  // of a list item: where its marker stands on the page
    float marker_x = 0;               // the same in page pixels
    bool wraps_to_margin = false;     // its other lines begin at the margin, not under its text
    bool marker_bold = false;
    bool marker_italic = false;
    std::uint64_t list_level = 0;
    std::uint64_t first_line_indent = 0;
    std::uint64_t left_indent = 0;
    std::uint64_t space_before = 0;
    std::uint64_t space_after = 0;
    std::uint64_t font_size = 24;  // 18 to 38
    std::int64_t letter_spacing = 0;
    Box box;
    std::uint64_t line_count = 1;
    std::uint32_t line_spacing = 264;
    bool is_list_item = false;
    bool bold = false;
    bool italic = false;
    bool keep_with_next = false;
    Alignment alignment = Alignment::Left;
    ListKind list_kind = ListKind::None;  // None exactly when it is no list item
};

// Whether the runs describe the text; if not, all of it has the paragraph's own style.
[[nodiscard]] bool runs_apply(const ParagraphBlock& paragraph);

// The text area that paragraphs are measured against.
struct SynthesisContext {
    std::uint64_t content_width_twips = 9355;
    float line_height = 0;  // of a typical body line, in pixels
    float left_x = 0;
    float right_x = 0;
    float twips_per_px = 0;
    bool in_column = false;  // one of two columns side by side
};

struct PageFrame {
    float width = 0;
    float height = 0;
    std::span<const LayoutRegion> regions;
};

// Joins the lines of a page, or of a part of it, into paragraphs, in reading order.
//
// Every line with text ends up in exactly one paragraph. Lines of tables must be left out
// by the caller.
[[nodiscard]] std::vector<ParagraphBlock> build_paragraphs(std::span<const Line* const> lines,
                                                           const PageFrame& page,
                                                           const SynthesisContext& context);

}  // namespace lumora::layout
