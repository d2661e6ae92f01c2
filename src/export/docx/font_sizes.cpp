/*
 * Settles font sizes, line spacing and paragraph gaps for a whole document from what was measured
 * in print, with the sizes already in the blocks as a fallback. All flowing paragraphs are
 * measured first, common sizes for body, headings and title are derived from them, and each
 * paragraph is then drawn to its common size unless it clearly differs. Gaps are worked out from
 * the final sizes and spacing, so they must follow both. The steps share pointers into the page
 * blocks, so no block or paragraph may be added or removed meanwhile.
 */
#include "export/docx/font_sizes.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace lumora::docx {
namespace {

using layout::ParagraphBlock;

// The paragraphs that share the document's sizes. Letterheads and signatures keep theirs.
template <typename Visit>
void for_each_flowing_paragraph(std::vector<layout::PageBlock>& blocks, Visit visit) {
    for (layout::PageBlock& block : blocks) {
        if (auto* entry = std::get_if<layout::ParagraphEntry>(&block)) {
            visit(entry->paragraph);
        } else if (auto* section = std::get_if<layout::ColumnSection>(&block)) {
            for_each_flowing_paragraph(section->blocks, visit);
        } else if (auto* columns = std::get_if<layout::TwoColumnBlock>(&block);
                   columns && columns->kind == layout::TwoColumnKind::SideBySide) {
            for (layout::BlockColumn& column : columns->columns)
                for (ParagraphBlock& paragraph : column.paragraphs) visit(paragraph);
        }
    }
}

// True when header or footer regions cover enough of the paragraph: a box of 400 by 20 has an area
// of 8000 and needs 3600 of it shared with a single region. The floor of 1 keeps an empty box from
// passing with no shared area at all.
bool in_page_margin_region(const Page& page, const ParagraphBlock& paragraph) {
    const float area = std::max(1.0f, paragraph.box.width() * paragraph.box.height());
    return std::ranges::any_of(page.layout_regions, [&](const LayoutRegion& region) {
        const bool margin = region.role == LayoutRole::Header || region.role == LayoutRole::Footer;
        return margin && shared_area(polygon_box(region.polygon), paragraph.box) >= 0.45f * area;
    });
}

// Notes and running heads: they may be smaller than the body, but never larger.
bool is_side_text(const Page& page, const ParagraphBlock& paragraph) {
    // These two values together mark a compact paragraph. They must be read before
    // settle_line_spacing and set_gap overwrite them, which is why measure_paragraphs stores the
    // answer.
    const bool compact = paragraph.line_spacing == 240 && paragraph.space_after == 40;
    return compact || in_page_margin_region(page, paragraph);
}

// Half-points for a size in points.
std::uint64_t usual_size(float points) {
    // Also the smallest result, as the list starts at 8. A tie keeps the smaller size: 15 points
    // lies between 14 and 16 and gives 14, returned as 28. Anything above 20 gives 20.
    float best = 7;
    for (const float size : {8.0f, 9.0f, 10.0f, 11.0f, 12.0f, 13.0f, 14.0f, 16.0f, 18.0f, 20.0f})
        if (std::abs(size - points) < std::abs(best - points)) best = size;
    return static_cast<std::uint64_t>(best * 2);
}

// One paragraph with what the page says about it.
struct SizedParagraph {
    ParagraphBlock* paragraph = nullptr;
    bool is_side_text = false;
    std::optional<float> printed;   // points
    std::optional<float> distance;  // of the lines, in points

    // Tests whether there is a level at all: a title has level 0 and is no body text.
    [[nodiscard]] bool is_body() const { return !paragraph->heading_level && !is_side_text; }
};

// Expects print[i] to belong to pages[i]. The result points into the blocks of `pages`.
std::vector<SizedParagraph> measure_paragraphs(std::span<layout::SynthesizedPage> pages,
                                               std::span<const PrintSizes> print) {
    std::vector<SizedParagraph> paragraphs;
    for (std::size_t i = 0; i < pages.size(); ++i)
        for_each_flowing_paragraph(pages[i].blocks, [&](ParagraphBlock& p) {
            paragraphs.push_back({&p, is_side_text(*pages[i].page, p), print[i].size_in(p.box),
                                  print[i].line_distance_in(p.box)});
        });
    return paragraphs;
}

// The usual size of those paragraphs that count, in points. Long ones count more.
struct CommonSize {
    float points = 0;
    bool printed = false;  // measured, not guessed
};

// A weighted median: a paragraph of six or more lines enters its size six times, a heading once.
// With 10 points on one line and 12 points on six, the result is 12. One measured size is enough
// to set all guesses aside; with no paragraph that counts there is no size.
template <typename Counts>
std::optional<CommonSize> common_size(std::span<const SizedParagraph> paragraphs, Counts counts) {
    std::vector<float> printed, guessed;
    for (const SizedParagraph& p : paragraphs) {
        if (!counts(p)) continue;
        const std::size_t weight =
            p.paragraph->heading_level ? 1 : std::clamp<std::size_t>(p.paragraph->line_count, 1, 6);
        if (p.printed) printed.insert(printed.end(), weight, *p.printed);
        guessed.insert(guessed.end(), weight, static_cast<float>(p.paragraph->font_size) / 2);
    }
    if (!printed.empty()) return CommonSize{percentile(printed, 0.5), true};
    if (!guessed.empty()) return CommonSize{percentile(guessed, 0.5), false};
    return std::nullopt;
}

struct DocumentSizes {
    std::uint64_t body = 24, heading = 24, title = 28;  // half-points
    bool printed = false;                               // measured, not guessed
};

DocumentSizes find_document_sizes(std::span<const SizedParagraph> paragraphs) {
    const auto body = common_size(paragraphs, [](const auto& p) { return p.is_body(); });
    // Paragraphs without a level fall back to 0 here and so drop out together with titles.
    const auto heading =
        common_size(paragraphs, [](const auto& p) { return p.paragraph->heading_level.value_or(0) != 0; });
    const auto title = common_size(paragraphs, [](const auto& p) { return p.paragraph->heading_level == 0; });

    DocumentSizes sizes;
    // A guess next to 12 points means 12 points.
    if (body && (body->printed || body->points < 11 || body->points > 13))
        sizes.body = usual_size(body->points);
    sizes.printed = body && body->printed;
    // Headings are never smaller than the body, and equal to it when there are none to go by.
    sizes.heading = std::max(sizes.body, heading ? usual_size(heading->points) : 0);
    // A title that was not measured gets at least 2 points more than the body: a body of 26
    // half-points gives 30. A measured one may be as small as the headings.
    sizes.title = title && title->printed ? sizes.heading : std::max(sizes.body + 4, sizes.heading);
    if (title) sizes.title = std::max(sizes.title, usual_size(title->points));
    return sizes;
}

constexpr float line_of_type = 1.15f;  // ems that Times New Roman takes for a single line

constexpr float clear_difference = 1.5f;  // points; a smaller one is one of measuring

// Chooses the final size in half-points. With a body of 24, text measured at 10 points counts as
// small print, since 11.5 is below 12, and gets 20; text measured at 11 points gets 24. With
// common headings of 24, one measured at 16 points stands out and gets 32, while one at 13 points
// stays at 24.
std::uint64_t size_of(const SizedParagraph& p, const DocumentSizes& sizes) {
    // Where most was measured, what could not be is too short to be guessed either.
    const std::uint64_t guessed = sizes.printed ? sizes.body : p.paragraph->font_size;
    const std::uint64_t own = p.printed ? usual_size(*p.printed) : guessed;
    if (p.paragraph->heading_level) {
        const std::uint64_t common = *p.paragraph->heading_level == 0 ? sizes.title : sizes.heading;
        const bool stands_out =
            p.printed && std::abs(*p.printed - static_cast<float>(common) / 2) >= clear_difference;
        // A heading that stands out by being small still does not go below the body.
        return stands_out ? std::max(own, sizes.body) : common;
    }
    if (p.is_side_text) return std::min(own, sizes.body);
    // Footnotes and the small print of a form.
    const bool small_print = p.printed && *p.printed + clear_difference < static_cast<float>(sizes.body) / 2;
    return small_print ? own : sizes.body;
}

// In 240ths of a line, the same for all body text.
void settle_line_spacing(std::span<const SizedParagraph> paragraphs) {
    std::vector<float> spacings;
    for (const SizedParagraph& p : paragraphs)
        if (p.is_body() && p.distance && p.printed)
            spacings.push_back(*p.distance / (*p.printed * line_of_type));
    if (spacings.empty()) return;
    const float lines = clamp_to(percentile(spacings, 0.5), 1.0f, 2.0f);
    for (const SizedParagraph& p : paragraphs)
        if (!p.is_side_text) p.paragraph->line_spacing = to_integer<std::uint32_t>(lines * 240);
}

// A letterhead and a signature have one size for each column, never above that of the text;
// those who sign together share it.
void size_columns(layout::TwoColumnBlock& block, const PrintSizes& print, std::uint64_t largest) {
    std::vector<Box> boxes;
    for (const layout::BlockColumn& column : block.columns) {
        Box box = column.paragraphs.empty() ? Box{} : column.paragraphs.front().box;
        for (const ParagraphBlock& p : column.paragraphs) box = united(box, p.box);
        boxes.push_back(box);
    }
    // More than two columns are measured over one box from the first to the last, which gives them
    // the same size. Two columns keep a box each.
    if (boxes.size() > 2) std::ranges::fill(boxes, united(boxes.front(), boxes.back()));
    for (std::size_t i = 0; i < boxes.size(); ++i)
        if (const auto size = print.size_in(boxes[i]))
            for (ParagraphBlock& p : block.columns[i].paragraphs)
                p.font_size = std::min(usual_size(*size), largest);
}

// In points, from half-points and 240ths: size 24 with spacing 360 gives 12 * 1.15 * 1.5 = 20.7.
float line_height(const ParagraphBlock& p) {
    return static_cast<float>(p.font_size) / 2 * line_of_type * static_cast<float>(p.line_spacing) / 240;
}

// The room between two paragraphs beyond that between two lines, in points.
std::optional<float> gap_between(const ParagraphBlock& above, const ParagraphBlock& below,
                                 const PrintSizes& print) {
    // Half a line of each paragraph belongs to the step itself. A step of 30 points between two
    // paragraphs with lines of 20.7 leaves 9.3. Without a positive step there is no gap to set.
    const auto step = print.step_between(above.box, below.box);
    if (!step || *step <= 0) return std::nullopt;
    return *step - (line_height(above) + line_height(below)) / 2;
}

// Puts the whole gap after the upper paragraph and clears the lower one's share, so that it is not
// counted twice. Whole points become twentieths: 9.3 gives 180. Negative gaps become 0.
void set_gap(ParagraphBlock& above, ParagraphBlock& below, float points) {
    constexpr float most = 100;
    above.space_after = to_integer<std::uint64_t>(std::round(clamp_to(points, 0.0f, most))) * 20;
    below.space_before = 0;
}

struct Gap {
    ParagraphBlock *above, *below;
    float points;
};

// Pairs only direct neighbours. A block that is no paragraph leaves `above` null, so nothing is
// paired across it, and a section starts a chain of its own.
void collect_gaps(std::vector<layout::PageBlock>& blocks, const PrintSizes& print, std::vector<Gap>& gaps) {
    ParagraphBlock* above = nullptr;
    for (layout::PageBlock& block : blocks) {
        auto* entry = std::get_if<layout::ParagraphEntry>(&block);
        ParagraphBlock* below = entry ? &entry->paragraph : nullptr;
        const auto gap = above && below ? gap_between(*above, *below, print) : std::nullopt;
        if (gap) gaps.push_back({above, below, *gap});
        above = below;
        if (auto* section = std::get_if<layout::ColumnSection>(&block))
            collect_gaps(section->blocks, print, gaps);
    }
}

// Paragraphs keep their distance: the usual one all alike, larger ones as they are.
void settle_gaps(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print) {
    std::vector<Gap> gaps;
    for (std::size_t i = 0; i < pages.size(); ++i) collect_gaps(pages[i].blocks, print[i], gaps);
    std::vector<float> usual;
    // Gaps next to a heading would distort the usual one, so they stay out of the median but are
    // still set below.
    for (const Gap& gap : gaps)
        if (!gap.above->heading_level && !gap.below->heading_level) usual.push_back(gap.points);
    const float common = usual.empty() ? 0 : percentile(usual, 0.5);
    for (const Gap& gap : gaps) {
        // With a usual gap of 6 points, 8.5 becomes 6 and 9 stays 9.
        constexpr float alike = 2.5f;
        set_gap(*gap.above, *gap.below, std::abs(gap.points - common) <= alike ? common : gap.points);
    }
}

// The room where someone signs, for one.
void settle_column_gaps(layout::BlockColumn& column, const PrintSizes& print) {
    // Unlike in settle_gaps, no gap is drawn to a usual one. A column with fewer than two
    // paragraphs is left alone.
    for (std::size_t i = 1; i < column.paragraphs.size(); ++i)
        if (const auto gap = gap_between(column.paragraphs[i - 1], column.paragraphs[i], print))
            set_gap(column.paragraphs[i - 1], column.paragraphs[i], *gap);
}

void size_other_blocks(std::vector<layout::PageBlock>& blocks, const PrintSizes& print,
                       std::uint64_t body_size) {
    for (layout::PageBlock& block : blocks) {
        if (auto* table = std::get_if<layout::TableBlock>(&block)) {
            const auto size = print.size_in(polygon_box(table->table->polygon));
            table->font_size = size ? usual_size(*size) : body_size;
        } else if (auto* section = std::get_if<layout::ColumnSection>(&block)) {
            size_other_blocks(section->blocks, print, body_size);
        } else if (auto* columns = std::get_if<layout::TwoColumnBlock>(&block)) {
            // Side by side columns already got their sizes as flowing text; sizing them again here
            // would undo that.
            if (columns->kind != layout::TwoColumnKind::SideBySide) size_columns(*columns, print, body_size);
            for (layout::BlockColumn& column : columns->columns) settle_column_gaps(column, print);
        }
    }
}

}  // namespace

void settle_font_sizes(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print) {
    const std::vector<SizedParagraph> paragraphs = measure_paragraphs(pages, print);
    const DocumentSizes sizes = find_document_sizes(paragraphs);
    settle_line_spacing(paragraphs);
    for (const SizedParagraph& p : paragraphs) p.paragraph->font_size = size_of(p, sizes);
    // Needs the sizes and spacing set above: the body size caps letterheads and signatures, and
    // the gaps in columns are computed from line heights.
    for (std::size_t i = 0; i < pages.size(); ++i) size_other_blocks(pages[i].blocks, print[i], sizes.body);
    settle_gaps(pages, print);
}

}  // namespace lumora::docx
