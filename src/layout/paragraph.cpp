#include "layout/paragraph.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/heading_text.h"
#include "layout/paragraph_builder.h"
#include "layout/paragraph_flow.h"
#include "layout/reading_order.h"

namespace lumora::layout {
namespace {

constexpr std::uint64_t max_heading_indent = 1440;

// A paragraph of one line in the style that all kinds of them share.
ParagraphBlock single_line(const ParagraphFlow& flow, const PlacedLine& line,
                           std::optional<LayoutRole> size_role) {
    ParagraphBlock paragraph = line_paragraph({&line.view, 1});
    paragraph.font_size = flow.measures.font_size(line.view->height(), size_role);
    return paragraph;
}

// A running header or footer, or a page number.
bool is_margin_line(const PlacedLine& line, const PageFrame& page, bool in_column) {
    if (line.place.role == LayoutRole::Header || line.place.role == LayoutRole::Footer) return true;
    const LineView& view = *line.view;
    const bool number = view.text.size() <= 4 && std::ranges::all_of(view.text, is_ascii_digit);
    return !in_column && number && (view.box.y0 > 0.89f * page.height || view.box.y1 < 0.08f * page.height);
}

ParagraphBlock margin_line(const ParagraphFlow& flow, const PlacedLine& line) {
    ParagraphBlock paragraph = single_line(flow, line, line.place.role);
    const float center = line.view->center_x();
    if (std::fabs(center - 0.5f * flow.page_width) < 0.08f * flow.page_width)
        paragraph.alignment = Alignment::Center;
    else if (center > 0.68f * flow.page_width)
        paragraph.alignment = Alignment::Right;
    paragraph.space_after = 40;
    paragraph.line_spacing = 240;
    return paragraph;
}

ParagraphBlock leader_entry(const ParagraphFlow& flow, const PlacedLine& line, TocEntry entry) {
    ParagraphBlock paragraph = single_line(flow, line, line.place.role);
    paragraph.toc = std::move(entry);
    paragraph.left_indent = flow.measures.twips(line.view->box.x0 - flow.measures.left, max_heading_indent);
    paragraph.space_before = 30;
    paragraph.space_after = 60;
    return paragraph;
}

bool is_centered_heading(const ParagraphFlow& flow, std::size_t i, const SynthesisContext& context) {
    const LineView& line = flow.line(i);
    const std::optional<LayoutRole> role = flow.lines[i].place.role;
    const float width = std::max(line.box.width(), 0.0f);
    if (context.in_column) {
        const float column_center = (context.left_x + context.right_x) / 2;
        return (role == LayoutRole::Title || role == LayoutRole::Heading) && line.words <= 10 &&
               std::fabs(line.center_x() - column_center) < 0.09f * flow.measures.width &&
               width < 0.72f * flow.measures.width;
    }
    const bool centered_title =
        role == LayoutRole::Title &&
        std::fabs(line.center_x() - 0.5f * flow.page_width) < 0.1f * flow.page_width &&
        width < 0.8f * flow.page_width;
    return (centered_title || is_standalone_heading_line(line, flow.line_after(i), flow.page_width)) &&
           !is_left_aligned(flow, i);
}

ParagraphBlock centered_heading(const ParagraphFlow& flow, const PlacedLine& line) {
    const std::optional<LayoutRole> role = line.place.role;
    const bool in_brackets = line.view->text.starts_with('(') && line.view->text.ends_with(')');
    ParagraphBlock paragraph = single_line(flow, line, role || in_brackets ? role : LayoutRole::Heading);
    const bool title = role == LayoutRole::Title || paragraph.font_size >= 28;
    if (!in_brackets) paragraph.heading_level = title ? 0 : 1;
    paragraph.space_before = in_brackets ? 40 : title ? 180 : 120;
    paragraph.space_after = 100;
    paragraph.keep_with_next = true;
    paragraph.alignment = Alignment::Center;
    return paragraph;
}

ParagraphBlock date_line(const ParagraphFlow& flow, const PlacedLine& line) {
    ParagraphBlock paragraph = single_line(flow, line, line.place.role);
    paragraph.alignment = Alignment::Right;
    paragraph.space_before = 60;
    paragraph.space_after = 100;
    return paragraph;
}

ParagraphBlock section_heading(const ParagraphFlow& flow, const PlacedLine& line) {
    ParagraphBlock paragraph = single_line(flow, line, line.place.role.value_or(LayoutRole::Heading));
    paragraph.heading_level = line.place.role == LayoutRole::Title ? 0 : 1;
    if (stands_in_the_middle(flow, line.view->box))
        paragraph.alignment = Alignment::Center;
    else
        paragraph.left_indent =
            flow.measures.twips(line.view->box.x0 - flow.measures.left, max_heading_indent);
    paragraph.space_before = 120;
    paragraph.space_after = 60;
    paragraph.keep_with_next = true;
    return paragraph;
}

// Makes the paragraph that begins at line `i`. The first test that fits decides.
ParagraphBlock take_paragraph(const ParagraphFlow& flow, const PageFrame& page,
                              const SynthesisContext& context, std::size_t& i) {
    const PlacedLine& line = flow.lines[i];
    const LineView& view = *line.view;
    if (is_margin_line(line, page, context.in_column)) return ++i, margin_line(flow, line);
    if (auto entry = parse_leader_entry(view.text, context.content_width_twips))
        return ++i, leader_entry(flow, line, std::move(*entry));
    if (is_centered_heading(flow, i, context)) return ++i, centered_heading(flow, line);
    if (!context.in_column && is_date_line(view, page.width)) return ++i, date_line(flow, line);
    if (const auto marker = split_list_marker(view.text)) return take_list_item(flow, *marker, i);
    // Regions of headings take in short sentences, too.
    const bool is_sentence =
        view.has_lower && view.words >= 6 && std::string_view(".;").contains(view.text.back());
    const bool goes_on_from_above = view.begins_lower && line.place.role != LayoutRole::Title;
    if (!is_sentence && !goes_on_from_above && is_section_heading(view, line.place.role) &&
        !sentence_goes_on(flow, i))
        return ++i, section_heading(flow, line);
    return take_body_paragraph(flow, i);
}

LineList in_reading_order(LineList lines, bool in_column) {
    if (in_column) {
        std::ranges::stable_sort(lines, {}, [](const LineView* line) { return line->box.y0; });
        return lines;
    }
    std::vector<Box> boxes;
    for (const LineView* line : lines) boxes.push_back(line->box);
    LineList ordered;
    for (const std::size_t i : compute_reading_order_all(boxes)) ordered.push_back(lines[i]);
    return ordered;
}

}  // namespace

bool runs_apply(const ParagraphBlock& paragraph) {
    const std::string& text = paragraph.text;
    std::uint64_t before = 0;
    for (const TextRun& run : paragraph.runs) {
        const bool inside_character =
            run.end < text.size() && (static_cast<unsigned char>(text[run.end]) & 0xC0) == 0x80;
        if (run.end < before || run.end > text.size() || inside_character) return false;
        before = run.end;
    }
    return !paragraph.runs.empty() && before == text.size();
}

ParagraphBlock line_paragraph(std::span<const LineView* const> views, char separator) {
    const std::vector<const Line*> lines = lines_of(views);
    const TextStyle style = count_bold_lines(lines);
    ParagraphBlock paragraph;
    paragraph.box = views.front()->box;
    for (const LineView* view : views) {
        if (view != views.front()) paragraph.text += separator;
        paragraph.text += view->text;
        paragraph.box = united(paragraph.box, view->box);
    }
    paragraph.runs = build_paragraph_runs(lines, views.front()->text.size());
    paragraph.bold = style.bold;
    paragraph.italic = style.italic;
    return paragraph;
}

ParagraphBlock row_paragraph(std::span<const LineView* const> row, const SynthesisContext& context) {
    ParagraphBlock paragraph = line_paragraph(row);
    std::uint64_t offset = 0;
    for (std::size_t i = 1; i < row.size(); ++i) {
        offset += row[i - 1]->text.size() + 1;
        if (row[i]->box.x0 - row[i - 1]->box.x1 < 1.2f * context.line_height) continue;
        const float position = (row[i]->box.x0 - context.left_x) * context.twips_per_px;
        paragraph.tab_joints.push_back({offset, to_integer<std::uint64_t>(std::max(position, 0.0f))});
    }
    return paragraph;
}

std::vector<ParagraphBlock> build_paragraphs(std::span<const LineView* const> lines, const PageFrame& page,
                                             const SynthesisContext& context) {
    LineList kept;
    for (const LineView* line : lines)
        if (!line->text.empty()) kept.push_back(line);
    if (kept.empty()) return {};
    kept = in_reading_order(std::move(kept), context.in_column);

    ParagraphFlow flow{{},
                       ParagraphMeasures(kept, page, context),
                       page.width,
                       context.content_width_twips,
                       context.in_column,
                       context.right_x};
    const TextRegions regions(page.regions);
    for (const LineView* line : kept) flow.lines.push_back({line, regions.place_of(line->box)});

    std::vector<ParagraphBlock> paragraphs;
    for (std::size_t i = 0; i < flow.lines.size();)
        paragraphs.push_back(take_paragraph(flow, page, context, i));
    indent_lists(flow.measures, paragraphs);
    return paragraphs;
}

std::vector<ParagraphBlock> build_paragraphs(std::span<const Line* const> lines, const PageFrame& page,
                                             const SynthesisContext& context) {
    std::vector<LineView> views;
    views.reserve(lines.size());
    for (const Line* line : lines) views.push_back(make_line_view(*line));
    LineList pointers;
    for (const LineView& view : views) pointers.push_back(&view);
    return build_paragraphs(pointers, page, context);
}

}  // namespace lumora::layout
