#include "document/joined_document.h"

#include <algorithm>
#include <iterator>

#include "base/numbers.h"
#include "document/block_gaps.h"
#include "document/flow.h"
#include "document/font_sizes.h"
#include "document/page_numbers.h"
#include "document/signing_notes.h"
#include "document/text_area.h"
#include "store/line_flags.h"
#include "wording/official_text.h"
#include "words/text_cleaner.h"
#include "words/word_records.h"

namespace lumora::document {
namespace {

void drop_pictures(std::vector<layout::PageBlock>& blocks) {
    std::erase_if(blocks,
                  [](const auto& block) { return std::holds_alternative<layout::ImageBlock>(block); });
    for (layout::PageBlock& block : blocks)
        if (auto* section = std::get_if<layout::ColumnSection>(&block)) drop_pictures(section->blocks);
}

// A document is set in one typeface: that of most of its lines. The others are measured as if they were
// set in it, too.
layout::Typeface settle_typeface(std::vector<Page>& pages) {
    std::size_t typewritten = 0, sans = 0, all = 0;
    for (const Page& page : pages) {
        all += page.lines.size();
        if (find_letter_width(page.lines)) typewritten += page.lines.size();
        sans += static_cast<std::size_t>(
            std::ranges::count_if(page.lines, [](const Line& line) { return has_flag(line, flag::sans); }));
    }
    const auto typeface = 2 * typewritten > all ? layout::Typeface::Typewriter
                          : 2 * sans > all      ? layout::Typeface::Sans
                                                : layout::Typeface::Serif;
    for (Page& page : pages)
        for (Line& line : page.lines) {
            remove_flag(line, flag::sans);
            if (typeface == layout::Typeface::Sans) add_flag(line, flag::sans);
            if (typeface == layout::Typeface::Typewriter) add_flag(line, flag::typewriter);
        }
    return typeface;
}

// The two lines of the national motto are of one style, whatever a few of their letters look like.
void settle_motto(Page& page) {
    std::vector<Line*> motto;
    for (Line& line : page.lines)
        if (detect_national_header(wording::make_text_facts(line.text))) motto.push_back(&line);
    const bool bold = std::ranges::any_of(motto, [](const Line* line) {
        return has_flag(*line, flag::bold) ||
               std::ranges::any_of(line->words, [](const WordRecord& word) { return word.bold.has_value(); });
    });
    for (Line* line : motto)
        if (bold) add_flag(*line, flag::bold);
}

void set_typeface(std::vector<layout::PageBlock>& blocks, layout::Typeface typeface) {
    layout::for_each_block(blocks, [&](layout::PageBlock& block) {
        if (auto* entry = std::get_if<layout::ParagraphEntry>(&block)) entry->paragraph.typeface = typeface;
        if (auto* columns = std::get_if<layout::TwoColumnBlock>(&block))
            for (layout::BlockColumn& column : columns->columns)
                for (layout::ParagraphBlock& paragraph : column.paragraphs) paragraph.typeface = typeface;
    });
}

// Scans that no PDF describes lie on A4, the receipt of a till on a strip as long as such a sheet.
PageGeometry scanned_paper(std::span<const Page> pages, std::size_t i) {
    constexpr float clearly_longer = 1.2f;
    PageGeometry paper{.scanned = true};
    if (pages[i].width > pages[i].height) std::swap(paper.width, paper.height);
    const float width = static_cast<float>(paper.height) * static_cast<float>(pages[i].width) /
                        static_cast<float>(std::max(pages[i].height, 1u));
    if (width > 0 && clearly_longer * width < static_cast<float>(paper.width))
        paper.width = to_integer<std::uint32_t>(width);
    paper.follows_previous = i > 0 && pages[i].index == pages[i - 1].index + 1;
    return paper;
}

}  // namespace

JoinedDocument join_pages(std::vector<Page> pages, std::span<const PageGeometry> source_geometry,
                          const std::function<bool(std::size_t)>& has_picture) {
    std::vector<PageGeometry> geometry(source_geometry.begin(), source_geometry.end());
    while (geometry.size() < pages.size()) geometry.push_back(scanned_paper(pages, geometry.size()));
    turn_papers(pages, geometry);
    JoinedDocument document;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (has_picture && has_picture(i)) lift_signing_notes(pages[i]);
        std::erase_if(pages[i].lines, [](const Line& line) { return has_flag(line, flag::stamp); });
        settle_motto(pages[i]);
    }
    document.typeface = settle_typeface(pages);
    document.running = take_running_text(pages, geometry);
    for (const std::size_t begin : document.running.parts)
        for (std::size_t i = begin; i < geometry.size(); ++i) ++geometry[i].part;
    strip_running_page_numbers(pages, geometry);
    document.source = repair_ipa_in_lines(std::move(pages));
    derive_page_margins(document.source, geometry);
    std::vector<float> note_ends;
    for (std::size_t i = 0; i < geometry.size(); ++i) {
        std::vector<Footnote> notes = take_footnotes(document.source[i], geometry[i].width);
        note_ends.push_back(notes.empty() ? 0 : notes.back().text.box.y1);
        std::ranges::move(notes, std::back_inserter(document.footnotes));
    }
    const std::span<const Page> source = document.source;

    std::vector<layout::SynthesizedPage> synthesized;
    std::vector<PrintSizes> print;
    for (std::size_t i = 0; i < source.size(); ++i) {
        layout::SynthesisOptions options;
        options.content_width_twips = text_width(geometry[i].width, geometry[i].margins);
        options.has_page_image = has_picture && has_picture(i);
        synthesized.push_back(layout::synthesize_page_blocks(source[i], options));
        if (!options.has_page_image) drop_pictures(synthesized.back().blocks);
        put_tables_side_by_side(synthesized.back().blocks, *options.content_width_twips);
        set_typeface(synthesized.back().blocks, document.typeface);
        print.emplace_back(source[i], geometry[i].width);
    }
    settle_font_sizes(synthesized, print);
    settle_gaps(synthesized, print, geometry);
    fit_text_width(synthesized, print, geometry);
    for (layout::SynthesizedPage& page : synthesized) join_paragraphs_across_columns(page.blocks);
    document.pages = make_page_entries(source, geometry, std::move(synthesized));
    for (PageEntry& entry : document.pages) {
        entry.notes_end = note_ends[entry.position];
        entry.has_running_text = entry.position < document.running.page_count;
    }
    keep_early_page_ends(document.pages);
    join_paragraphs_across_pages(document.pages);
    return document;
}

}  // namespace lumora::document
