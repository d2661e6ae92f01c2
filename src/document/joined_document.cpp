#include "document/joined_document.h"

#include "document/block_gaps.h"
#include "document/flow.h"
#include "document/font_sizes.h"
#include "document/page_numbers.h"
#include "document/text_area.h"
#include "postprocess/text_cleaner.h"

namespace lumora::document {
namespace {

void drop_pictures(std::vector<layout::PageBlock>& blocks) {
    std::erase_if(blocks,
                  [](const auto& block) { return std::holds_alternative<layout::ImageBlock>(block); });
    for (layout::PageBlock& block : blocks)
        if (auto* section = std::get_if<layout::ColumnSection>(&block)) drop_pictures(section->blocks);
}

}  // namespace

JoinedDocument join_pages(std::vector<Page> pages, std::span<const PageGeometry> source_geometry,
                          const std::function<bool(std::size_t)>& has_picture) {
    std::vector<PageGeometry> geometry(source_geometry.begin(), source_geometry.end());
    JoinedDocument document;
    document.running = take_running_text(pages, geometry);
    strip_running_page_numbers(pages, geometry);
    document.source = repair_ipa_in_lines(std::move(pages));
    const std::span<const Page> source = document.source;
    derive_page_margins(source, geometry);

    std::vector<layout::SynthesizedPage> synthesized;
    std::vector<PrintSizes> print;
    std::vector<PageGeometry> papers;
    for (std::size_t i = 0; i < source.size(); ++i) {
        layout::SynthesisOptions options;
        if (i < geometry.size())
            options.content_width_twips = text_width(geometry[i].width, geometry[i].margins);
        options.has_page_image = has_picture && has_picture(i);
        synthesized.push_back(layout::synthesize_page_blocks(source[i], options));
        if (!options.has_page_image) drop_pictures(synthesized.back().blocks);
        papers.push_back(i < geometry.size() ? geometry[i] : PageGeometry{});
        if (i >= geometry.size() && synthesized[i].landscape) std::swap(papers[i].width, papers[i].height);
        print.emplace_back(source[i], papers[i].width);
    }
    settle_font_sizes(synthesized, print);
    settle_gaps(synthesized, print, papers);
    fit_text_width(synthesized, print, geometry);
    for (layout::SynthesizedPage& page : synthesized) join_paragraphs_across_columns(page.blocks);
    document.pages = make_page_entries(source, geometry, std::move(synthesized));
    keep_early_page_ends(document.pages);
    join_paragraphs_across_pages(document.pages);
    return document;
}

}  // namespace lumora::document
