#include "layout/page/signature_block.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/model/page_zones.h"
#include "layout/page/column_gathering.h"
#include "layout/page/header_block.h"
#include "wording/official_text.h"

namespace lumora::layout {
namespace {

// Office and name of the signer are centred.
std::vector<ParagraphBlock> signature_column(LineList lines, bool recipients) {
    std::vector<ParagraphBlock> paragraphs;
    for (const LineList& row : column_rows(std::move(lines))) {
        ParagraphBlock paragraph = line_paragraph(row);
        if (!recipients) paragraph.alignment = Alignment::Center;
        paragraphs.push_back(std::move(paragraph));
    }
    return paragraphs;
}

// A seal or a pen may hide the office above a name: its line stays, so that the signature has a place.
void keep_hidden_office(BlockColumn& column, float top, const BodyContext& body) {
    if (column.paragraphs.size() != 1) return;
    const Box name = column.paragraphs.front().box;
    if (name.y0 - top < 3 * body.text_area.line_height) return;
    ParagraphBlock office;
    office.alignment = Alignment::Center;
    office.box = {name.x0, top, name.x1, top + name.height()};
    column.paragraphs.insert(column.paragraphs.begin(), std::move(office));
}

// Those who sign beside each other have their titles in one style, and so their names. A seal or a pen over
// the letters hides it; where nothing else tells, a name is set as the titles are.
void even_out_styles(std::vector<BlockColumn>& columns, std::span<const LayoutRegion> regions) {
    constexpr float least_room = 1.5f;  // in lines
    using Texts = std::vector<ParagraphBlock*>;
    Texts titles, remarks, names;
    for (BlockColumn& column : columns) {
        std::span<ParagraphBlock> texts = column.paragraphs;
        if (!texts.empty() && wording::names_date(make_text_facts(texts.front().text)))
            texts = texts.subspan(1);
        if (texts.size() < 2 || texts.back().alignment != Alignment::Center) continue;
        const Box &name = texts.back().box, &above = texts[texts.size() - 2].box;
        if (name.y0 - above.y1 < least_room * name.height()) continue;
        titles.push_back(&texts.front());
        names.push_back(&texts.back());
        for (ParagraphBlock& text : texts)
            if (text.text.starts_with('(')) remarks.push_back(&text);
    }
    const auto is_covered = [&](const ParagraphBlock* text) {
        return std::ranges::any_of(regions, [&](const LayoutRegion& region) {
            const bool ink = region.role == LayoutRole::Seal || region.role == LayoutRole::Figure;
            return ink && shared_area(polygon_box(region.polygon), text->box) > 0;
        });
    };
    const auto shows_bold = [](const ParagraphBlock* text) {
        return text->bold || std::ranges::any_of(text->runs, &TextRun::bold);
    };
    const auto set = [](const Texts& texts, bool bold, bool italic) {
        for (ParagraphBlock* text : texts) {
            text->runs.clear();
            text->bold = bold;
            text->italic = italic;
        }
    };
    const auto count = [](const Texts& texts, bool ParagraphBlock::*style) {
        return std::ranges::count(texts, true, [&](const ParagraphBlock* text) { return text->*style; });
    };
    const auto most = [&](const Texts& texts, bool ParagraphBlock::*style) {
        return 2 * count(texts, style) > std::ssize(texts);
    };
    const bool bold_titles = std::ranges::any_of(titles, shows_bold);
    const bool bold_names =
        std::ranges::any_of(names, shows_bold) || (bold_titles && std::ranges::all_of(names, is_covered));
    set(titles, bold_titles, most(titles, &ParagraphBlock::italic));
    set(names, bold_names, most(names, &ParagraphBlock::italic));
    set(remarks, most(remarks, &ParagraphBlock::bold), count(remarks, &ParagraphBlock::italic) > 0);
}

// Below a seal an office may be all that can be read, and that badly.
bool is_sealed(const LineView& line, const BodyContext& body) {
    return (line.all_capitals || wording::has_signer_cue(line)) &&
           std::ranges::any_of(body.page.regions, [&](const LayoutRegion& region) {
               return region.role == LayoutRole::Seal &&
                      4 * shared_area(polygon_box(region.polygon), line.box) >
                          line.box.width() * line.box.height();
           });
}

// "Bác sĩ khám", and below its middle a name.
bool is_title_of(const LineView& line, const LineView& name, float line_height) {
    constexpr std::uint32_t most_words = 5;
    const bool is_label_or_sentence = !line.begins_capital || line.words < 2 || line.words > most_words ||
                                      count_letters(line.text) + line.words - 1 != line.characters;
    const float off_middle = std::fabs(line.box.center().x - name.box.center().x);
    return !is_label_or_sentence && !is_name(&line) &&
           off_middle <= std::max(std::fabs(line.box.x1 - name.box.x1), 0.2f * line_height);
}

// None for the usual two columns.
std::optional<TwoColumnBlock> joint_signature_block(const TwoColumns& columns, float top,
                                                    const BodyContext& body) {
    const std::vector<LineList> signers = split_at_gaps(columns.all, 0.4f * body.text_area.line_height);
    const auto is_whole = [](const LineList& lines) { return lines.size() >= 2; };
    const auto signs = [&](const LineList& lines) {
        return is_whole(lines) || lines.front()->all_capitals || wording::has_signature_cue(*lines.front());
    };
    const bool all_sign = std::ranges::all_of(signers, signs) ||  // or a seal hides the office of one
                          std::ranges::count_if(signers, is_whole) + 1 >= std::ssize(signers);
    if (signers.size() < 3 || !all_sign || names_recipients(columns.left)) return std::nullopt;
    TwoColumnBlock block{{}, TwoColumnKind::Signature, top};
    for (const LineList& lines : signers) {
        block.columns.push_back(
            {signature_column(lines, false), body.text_area.content_width_twips / signers.size()});
        keep_hidden_office(block.columns.back(), top, body);
    }
    even_out_styles(block.columns, body.page.regions);
    return block;
}

}  // namespace

TwoColumnBlock make_signature_block(const TwoColumns& columns, float top, const BodyContext& body) {
    if (auto joint = joint_signature_block(columns, top, body)) return std::move(*joint);
    const float share = std::clamp(columns.split_x / body.page.width, 0.38f, 0.6f);
    TwoColumnBlock block{make_columns({share}, body.text_area.content_width_twips), TwoColumnKind::Signature,
                         top};
    const bool recipients = names_recipients(columns.left);
    block.columns[0].paragraphs = signature_column(columns.left, recipients);
    block.columns[1].paragraphs = signature_column(columns.right, false);
    for (BlockColumn& column : block.columns)
        if (!recipients) keep_hidden_office(column, top, body);
    even_out_styles(block.columns, body.page.regions);
    return block;
}

std::size_t take_lone_signer(std::span<const Row> rows, std::size_t first, LineList& pending,
                             const BodyContext& body) {
    constexpr float least_room = 1.8f;  // in lines
    const SynthesisContext& area = body.text_area;
    const float axis = rows[first].box().center().x, page_width = body.page.width;
    if (area.in_column || axis < 0.57f * page_width) return first;

    LineList lines, beside;
    Box box = rows[first].box();
    const bool under_date = wording::names_date(*rows[first].lines.front());
    // A seal may hide a part of the title, or leave a piece of the line below it.
    const auto is_below = [&](const Box& row, bool signed_above) {
        const float most = (signed_above ? 0.07f : 0.035f) * page_width;
        return std::fabs(row.center().x - axis) <= most ||
               (!under_date && row.x0 >= box.x0 && row.x1 <= box.x1);
    };
    bool has_room = false, has_office = false;
    std::size_t end = first;
    for (std::size_t i = first; i < rows.size() && !rows[i].is_exam && !rows[i].is_centered; ++i) {
        const Box row = rows[i].box();
        const float gap = i > first ? row.y0 - box.y1 : 0;
        if (gap > signature_room * area.line_height) break;
        // "Vào sổ số: 12/GK", on its own at the height of the signature.
        if (i > first && rows[i].lines.size() == 1 && row.x1 < box.x0 && row.width() < 0.3f * page_width) {
            beside.push_back(rows[i].lines[0]);
            continue;
        }
        const bool signed_above = gap > least_room * area.line_height;
        if (!is_below(row, signed_above) || row.x0 < 0.42f * page_width) break;
        end = i + 1;
        has_room = has_room || signed_above;
        for (const LineView* line : rows[i].lines) {
            has_office = has_office || wording::has_signer_cue(*line) || wording::asks_to_sign(*line);
            lines.push_back(line);
        }
        box = united(box, row);
    }
    std::erase_if(beside, [&](const LineView* line) { return line->box.y0 > box.y1; });
    const bool sealed =
        std::ranges::any_of(lines, [&](const LineView* line) { return is_sealed(*line, body); });
    if (lines.size() < 2 ? !sealed : !has_room) return first;
    const bool title_and_name =
        is_name(lines.back()) &&
        (std::ranges::any_of(lines, [](const LineView* l) { return l->all_capitals; }) ||
         (lines.size() == 2 && is_title_of(*lines[0], *lines[1], area.line_height)));
    // Date and number of a letter stand there as well, at the head of the page.
    const bool at_top = in_head(rows[first].box().y0, body.page.height);
    if (at_top ? !has_office || !is_name(lines.back()) : !has_office && !title_and_name && !sealed)
        return first;

    body.flush(pending);
    const float width = std::max(area.right_x - area.left_x, 1.0f);
    const float half = std::max(area.right_x - axis, box.width() / 2);
    TwoColumnBlock block{
        make_columns({std::clamp(1 - 2 * half / width, 0.2f, 0.62f)}, area.content_width_twips),
        TwoColumnKind::Signature, box.y0};
    block.columns[1].paragraphs = signature_column(std::move(lines), false);
    for (const LineView* line : beside) block.columns[0].paragraphs.push_back(line_paragraph({&line, 1}));
    even_out_styles(block.columns, body.page.regions);
    body.blocks.emplace_back(std::move(block));
    return end;
}

}  // namespace lumora::layout
