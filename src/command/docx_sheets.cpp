#include "command/docx_sheets.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/numbers.h"
#include "command/open_source.h"
#include "pdf_ops/output/measured_pages.h"

namespace lumora::command {
namespace {

constexpr float twips_a_point = 20;
constexpr float max_side = 31'680;
constexpr float min_side = 144;

// Whether each source page is a scan only matters where the paper alone does not tell how
// a page lies.
bool needs_classification(std::span<const PdfPageSize> sizes, std::span<const Page> pages) {
    return std::ranges::adjacent_find(sizes, std::not_equal_to()) != sizes.end() ||
           std::ranges::any_of(pages, [](const Page& page) { return page.orientation % 180 != 0; });
}

}  // namespace

document::PageGeometry docx_sheet(const PdfPageSize& size) {
    const float scale = std::min(max_side / std::max(size.width, size.height), twips_a_point);
    const auto side = [&](float points) {
        return to_integer<std::uint32_t>(std::max(std::round(points * scale), min_side));
    };
    return {.width = side(size.width), .height = side(size.height)};
}

Result<std::vector<PdfPageSize>> read_paper(PdfReader& pdf, const std::filesystem::path& source,
                                            std::span<const std::uint64_t> pages) {
    const std::vector<PdfPageSize> all = TRY(pdf.read_pdf_page_sizes(source));
    std::vector<PdfPageSize> sizes;
    for (const std::uint64_t page : pages) {
        if (page >= all.size()) return fail("Thiếu khổ giấy nguồn");
        sizes.push_back(all[page]);
    }
    if (const auto units = pdf_ops::read_page_units(source, pages))
        for (std::size_t i = 0; i < sizes.size(); ++i)
            sizes[i] = {sizes[i].width * (*units)[i], sizes[i].height * (*units)[i]};
    return sizes;
}

Result<std::vector<document::PageGeometry>> classify_pages_for_docx(PdfReader& pdf,
                                                                    const std::filesystem::path& source,
                                                                    std::span<const Page> pages) {
    std::vector<std::uint64_t> places;
    for (const Page& page : pages) places.push_back(page.index);
    const std::vector<PdfPageSize> sizes = TRY(read_paper(pdf, source, places));
    std::vector<bool> has_text;
    if (needs_classification(sizes, pages))
        if (auto content = pdf.classify_pdf_content(source)) has_text = std::move(content->has_text);

    std::vector<document::PageGeometry> sheets;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const std::uint64_t index = pages[i].index;
        document::PageGeometry& sheet = sheets.emplace_back(docx_sheet(sizes[i]));
        sheet.follows_previous = i > 0 && pages[i - 1].index + 1 == index;
        sheet.scanned = index < has_text.size() && !has_text[index];
    }
    return sheets;
}

std::vector<document::PageGeometry> describe_paper(PdfReader& pdf, std::span<const Page> pages,
                                                   std::span<const PageOrigin> origins) {
    std::map<std::filesystem::path, std::vector<std::size_t>> positions;
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (is_pdf_source(origins[i].source)) positions[origins[i].source].push_back(i);

    std::vector<document::PageGeometry> sheets(pages.size());
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (pages[i].width > pages[i].height) std::swap(sheets[i].width, sheets[i].height);
    bool any = false;
    for (const auto& [source, places] : positions) {
        std::vector<Page> source_pages;
        for (const std::size_t place : places)
            source_pages.push_back({.index = origins[place].index, .orientation = pages[place].orientation});
        const auto known = classify_pages_for_docx(pdf, source, source_pages);
        if (!known) continue;
        any = true;
        for (std::size_t i = 0; i < places.size(); ++i) sheets[places[i]] = (*known)[i];
    }
    if (!any) return {};
    for (std::size_t i = 0; i < sheets.size(); ++i)
        sheets[i].follows_previous = i > 0 && origins[i - 1].source == origins[i].source &&
                                     origins[i - 1].index + 1 == origins[i].index;
    return sheets;
}

}  // namespace lumora::command
