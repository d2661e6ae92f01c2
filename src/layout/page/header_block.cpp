#include "layout/page/header_block.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "layout/lines/row_geometry.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

// The longer text gets the wider column, within narrow limits.
float left_share(const LineList& left, const LineList& right, float by_place) {
    std::uint32_t body = 0, motto = 0;
    for (const LineView* line : left)
        if (!is_document_number_line(*line) && !is_subject_line(*line))
            body = std::max(body, line->characters);
    for (const LineView* line : right) {
        const HeaderLineStyle style = header_line_style(*line);
        if (style.bold && !style.italic) motto = std::max(motto, line->characters);
    }
    const float share = clamp_to(by_place, 0.45f, 0.56f);
    if (body == 0 || motto == 0) return share;
    const float by_text = static_cast<float>(body) / static_cast<float>(body + motto);
    return clamp_to(std::max(share, by_text), 0.46f, 0.55f);
}

ParagraphBlock header_paragraph(const LineView& line) {
    const LineView* const only = &line;
    ParagraphBlock paragraph = line_paragraph({&only, 1});
    paragraph.alignment = Alignment::Center;
    // A line that was cut in two carries the style of neither part.
    if (line.line->is_part) {
        const HeaderLineStyle style = header_line_style(line);
        paragraph.bold |= style.bold;
        paragraph.italic |= style.italic;
    }
    return paragraph;
}

// One paragraph for each visual line. Where someone writes by hand, as in "Số:     /QĐ-UBND",
// a line falls into pieces.
std::vector<ParagraphBlock> column_paragraphs(const LineList& lines) {
    std::vector<ParagraphBlock> paragraphs;
    for (const Row& row : build_rows(lines)) {
        ParagraphBlock& paragraph = paragraphs.emplace_back(header_paragraph(*row.lines.front()));
        ParagraphBlock joined = line_paragraph(row.lines);
        paragraph.text = std::move(joined.text);
        paragraph.runs = std::move(joined.runs);
        paragraph.box = joined.box;
    }
    return paragraphs;
}

// Joins the lines of the subject under the document number, and their styles.
void join_subject(std::vector<ParagraphBlock>& paragraphs, const LineList& lines) {
    const auto subject = std::ranges::find_if(
        paragraphs, [](const ParagraphBlock& p) { return is_subject_line(make_text_facts(p.text)); });
    if (subject == paragraphs.end()) return;

    auto next = subject + 1;
    for (; next != paragraphs.end(); ++next) {
        const TextFacts text = make_text_facts(next->text);
        const bool apart = next->box.y0 - subject->box.y1 > 1.1f * subject->box.height();
        if (apart || is_document_number_line(text) || opens_salutation(text)) break;
        subject->text.append(1, ' ').append(text.text);
        const float top = subject->box.y0;
        subject->box = united(subject->box, next->box);
        subject->box.y0 = top;
        subject->line_count += next->line_count;
    }
    paragraphs.erase(subject + 1, next);

    LineList own;
    for (const LineView* line : lines)
        if (line->box.y0 >= subject->box.y0 && line->box.y1 <= subject->box.y1) own.push_back(line);
    const ParagraphBlock joined = line_paragraph(own);
    if (joined.text != subject->text) return;
    subject->runs = joined.runs;
    subject->bold = joined.bold;
    subject->italic = joined.italic;
}

// Official letterheads are centred; an address or a form's number may stand at its margin.
void align_column(std::vector<ParagraphBlock>& paragraphs) {
    if (paragraphs.size() < 2) return;
    const float height = paragraphs.front().box.height();
    const auto spread = [&](auto edge) {
        const auto [least, most] = std::ranges::minmax(paragraphs, {}, edge);
        return edge(most) - edge(least);
    };
    const float left = spread([](const ParagraphBlock& p) { return p.box.x0; });
    const float right = spread([](const ParagraphBlock& p) { return p.box.x1; });
    if (std::max(left, right) < height || std::min(left, right) > 0.3f * height) return;
    for (ParagraphBlock& paragraph : paragraphs)
        paragraph.alignment = left < right ? Alignment::Left : Alignment::Right;
}

// "MS: 01/BV-01" and "Số lưu trữ: 6129" to the right of the motto, as on the papers of hospitals. Takes them
// out of `right`; none in most letterheads.
LineList take_numbers(LineList& right, float page_width) {
    const std::vector<LineList> groups = split_at_gaps(right, 0.02f * page_width);
    if (groups.size() != 2 || groups[0].size() < 2 || groups[1].size() < 2) return {};
    right = groups[0];
    return groups[1];
}

BlockColumn number_column(const LineList& numbers, const LineList& motto, std::uint64_t right_width) {
    const Box left = box_of(motto), right = box_of(numbers);
    const float share = (right.x1 - (left.x1 + right.x0) / 2) / (right.x1 - left.x0);
    return {column_paragraphs(in_column_order(numbers)),
            to_integer<std::uint64_t>(share * static_cast<float>(right_width))};
}

}  // namespace

HeaderLineStyle header_line_style(const TextFacts& text) {
    if (detect_national_header(text)) return {.bold = true};
    return {names_office(text), is_subject_line(text) || names_date(text)};
}

std::vector<BlockColumn> make_columns(const std::vector<float>& ends, std::uint64_t width_twips) {
    std::vector<BlockColumn> columns;
    std::uint64_t left = 0;
    for (const float end : ends) {
        const auto right = to_integer<std::uint64_t>(std::round(end * static_cast<float>(width_twips)));
        columns.push_back({{}, clamp_to(right, left, width_twips) - left});
        left += columns.back().width_twips;
    }
    columns.push_back({{}, width_twips - left});
    return columns;
}

TwoColumnBlock build_header_block(LineList left, LineList right, float top, float split_x, float page_width,
                                  std::uint64_t content_width_twips) {
    const LineList numbers = take_numbers(right, page_width);
    left = in_column_order(std::move(left));
    right = in_column_order(std::move(right));
    TwoColumnBlock block{make_columns({left_share(left, right, split_x / page_width)}, content_width_twips),
                         TwoColumnKind::Header, top};
    BlockColumn &left_column = block.columns[0], &right_column = block.columns[1];
    left_column.paragraphs = column_paragraphs(left);
    join_subject(left_column.paragraphs, left);
    right_column.paragraphs = column_paragraphs(right);
    if (!numbers.empty()) {
        BlockColumn column = number_column(numbers, right, right_column.width_twips);
        right_column.width_twips -= column.width_twips;
        block.columns.push_back(std::move(column));
    }
    for (BlockColumn& column : block.columns) align_column(column.paragraphs);
    return block;
}

}  // namespace lumora::layout
