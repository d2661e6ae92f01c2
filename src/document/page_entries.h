#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "document/page_geometry.h"
#include "layout/page/page_blocks.h"
#include "store/records.h"

// The pages of the joined document: their paper, margins learnt from where the text stands, page breaks.
namespace lumora::document {

// Turns the paper of pages that the recognition turned.
void turn_papers(std::span<const Page> pages, std::span<PageGeometry> geometry);

// Gives scans next to each other one paper, and sets the margins of every paper size with enough full lines
// to learn them from.
void derive_page_margins(std::span<const Page> pages, std::span<PageGeometry> geometry);

// Its own or the usual ones, narrower on small paper.
[[nodiscard]] Margins usable_margins(const PageGeometry& paper);

// The width left for text between the margins, in twips.
[[nodiscard]] std::uint32_t text_width(std::uint32_t page_width, const std::optional<Margins>& margins);

// One exported page.
struct PageEntry {
    std::vector<layout::PageBlock> blocks;
    const Page* page = nullptr;
    std::size_t position = 0;  // among the pages that the export was given
    std::vector<Box> frames;   // drawn around some of the blocks, in its pixels
    PageGeometry paper;
    float notes_end = 0;      // of the footnotes that were taken out, in its pixels; 0: none
    bool page_break = false;  // begins with a page break of its own
    bool has_running_text = true;
    bool continues = false;  // flows on from the page before, as in the source

    [[nodiscard]] std::uint32_t text_width() const {
        return document::text_width(paper.width, paper.margins);
    }
    [[nodiscard]] bool same_paper(const PageEntry& other) const {
        return paper.width == other.paper.width && paper.height == other.paper.height &&
               paper.margins == other.paper.margins;
    }
};

// Makes entries of the pages that belong into the document: those with blocks, recognised
// ones without any, and pages that are pictures.
[[nodiscard]] std::vector<PageEntry> make_page_entries(std::span<const Page> pages,
                                                       std::span<const PageGeometry> geometry,
                                                       std::vector<layout::SynthesizedPage> synthesized);

// Whether the section ends with this entry.
[[nodiscard]] bool ends_section(std::span<const PageEntry> entries, std::size_t i);

}  // namespace lumora::document
