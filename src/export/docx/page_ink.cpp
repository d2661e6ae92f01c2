#include "export/docx/page_ink.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "document/print/type_width.h"
#include "export/docx/picture.h"
#include "export/docx/signature_place.h"
#include "export/docx/tables/column_widths.h"
#include "export/docx/typeset/paragraph.h"

namespace lumora::docx {
namespace {

std::int64_t to_emu(float twips) {
    return to_integer<std::int64_t>(std::round(twips * 635));
}

}  // namespace

PageInk::PageInk(const RgbImage& image, const document::PageEntry& page, float twips_a_pixel,
                 std::uint32_t most_width, MediaStore& media)
    : image_(image), page_(page), scale_(twips_a_pixel), most_width_(most_width), media_(media) {
    for (const Line& line : page.page->lines)
        if (is_print(line)) print_.push_back(polygon_box(line.polygon));
    for (const LayoutRegion& region : page.page->layout_regions)
        if (region.label == stamp_label) stamps_.push_back(polygon_box(region.polygon));
}

void PageInk::add_stamps(Body& body, std::size_t first) {
    if (stamps_.empty() || first == body.size()) return;
    const auto start = body.begin() + static_cast<std::ptrdiff_t>(first);
    auto anchor = std::find_if(start, body.end(),
                               [](const auto& part) { return std::holds_alternative<Paragraph>(part); });
    if (anchor == body.end()) anchor = body.insert(start, spacer_paragraph(0));  // a table fills the page
    for (const Box& region : stamps_) {
        std::vector<Box> print = print_;
        std::erase_if(print, [&](const Box& line) { return region.contains(line.center()); });  // its own
        auto stamp = cut_picture(image_,
                                 {.region = region,
                                  .twips_a_pixel = scale_,
                                  .most_width = most_width_,
                                  .exact = true,
                                  .print = std::move(print)},
                                 media_);
        if (!stamp) continue;
        stamp->picture.behind =
            Picture::Behind{to_emu(stamp->region.x0 * scale_), to_emu(stamp->region.y0 * scale_), true};
        std::get<Paragraph>(*anchor).runs.push_back({{}, stamp->picture});
    }
}

std::set<const layout::ImageBlock*> PageInk::add_signatures(const layout::TwoColumnBlock& block, Row& row) {
    const auto places = place_signatures(block, page_.blocks, *page_.page);
    // What is written beside and below the ink must not show in it again, however badly it was read.
    std::vector<Box> print = print_;
    for (std::size_t column = 0; column < block.columns.size(); ++column) {
        const auto place = std::ranges::find(places, column, &SignaturePlace::column);
        const auto& paragraphs = block.columns[column].paragraphs;
        for (std::size_t i = 0; i < paragraphs.size(); ++i)
            if (place == places.end() || i <= place->office || i >= place->name)
                print.push_back(paragraphs[i].box);
    }
    std::set<const layout::ImageBlock*> used;
    for (const SignaturePlace& place : places) {
        // A seal that was not found may reach far to the side of the only signer.
        const Box region = places.size() == 1 ? with_whole_ink(image_, place.region) : place.region;
        auto ink = cut_picture(image_,
                               {.region = region,
                                .twips_a_pixel = scale_,
                                .most_width = most_width_,
                                .only_ink = true,
                                .print = print,
                                .shown_elsewhere = stamps_},
                               media_);
        if (!ink) continue;
        used.insert(place.parts.begin(), place.parts.end());
        Cell& cell = row.cells[place.column];
        const layout::ParagraphBlock& office = block.columns[place.column].paragraphs[place.office];
        const float half_line =
            document::single_line_height(office.font_size) * static_cast<float>(office.line_spacing) / 480;
        const float middle = static_cast<float>(cell.width - 2 * column_padding(block)) / 2;
        const float left = middle + (ink->region.x0 - office.box.center().x) * scale_;
        const float top = half_line + (ink->region.y0 - office.box.center().y) * scale_;
        ink->picture.behind = Picture::Behind{to_emu(left), to_emu(top)};
        auto& runs = cell.paragraphs[place.office].runs;
        runs.push_back({runs.empty() ? RunStyle{} : runs.back().style, ink->picture});
        // What was read between the two is part of the picture.
        for (std::size_t i = place.office + 1; i < place.name; ++i) cell.paragraphs[i].runs.clear();
    }
    return used;
}

void PageInk::add_signature(const layout::ParagraphBlock& closing, const Box& room, Paragraph& paragraph) {
    auto ink = cut_picture(image_,
                           {.region = with_whole_ink(image_, room),
                            .twips_a_pixel = scale_,
                            .most_width = most_width_,
                            .only_ink = true,
                            .print = print_,
                            .shown_elsewhere = stamps_},
                           media_);
    if (!ink) return;
    const auto margin = static_cast<float>(document::usable_margins(page_.paper).left);
    const float half_line =
        document::single_line_height(closing.font_size) * static_cast<float>(closing.line_spacing) / 480;
    const float top = half_line + (ink->region.y0 - closing.box.center().y) * scale_;
    ink->picture.behind = Picture::Behind{to_emu(ink->region.x0 * scale_ - margin), to_emu(top)};
    paragraph.runs.push_back(
        {paragraph.runs.empty() ? RunStyle{} : paragraph.runs.back().style, ink->picture});
}

}  // namespace lumora::docx
