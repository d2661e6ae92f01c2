#include "export/docx/builder.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <set>

#include "base/numbers.h"
#include "base/text.h"
#include "export/docx/encode_picture.h"
#include "export/docx/flow.h"
#include "export/docx/font_sizes.h"
#include "export/docx/numbering.h"
#include "export/docx/page_numbers.h"
#include "export/docx/paragraph.h"
#include "export/docx/picture.h"
#include "export/docx/sections.h"
#include "export/docx/table.h"
#include "postprocess/text_cleaner.h"

namespace lumora::docx {
namespace {

using layout::ColumnSection;
using layout::ImageBlock;
using layout::ParagraphEntry;
using layout::TableBlock;
using layout::TwoColumnBlock;

// The picture of one page and what is made of it. A page's picture takes tens of megabytes, so
// only that of the current page is held.
class PagePicture {
  public:
    explicit PagePicture(const PageImages& images) : images_(images) {}

    void turn_to(std::size_t position) {
        position_ = position;
        asked_ = false;
        image_.reset();
        mask_.reset();
    }

    const RgbImage* image() {
        if (!std::exchange(asked_, true) && images_.stored) image_ = images_.stored(position_);
        return image_ ? &*image_ : nullptr;
    }

    std::optional<TablePicture> for_table() {
        if (!image()) return std::nullopt;
        if (!mask_) mask_ = table::build_red_ink_mask(*image_);
        return TablePicture{*image_, *mask_};
    }

  private:
    const PageImages& images_;
    std::size_t position_ = 0;
    bool asked_ = false;
    std::optional<RgbImage> image_;
    std::optional<table::InkMaskImage> mask_;
};

// A line that was set in type, and not a signature or the ring of a seal misread as one.
bool is_print(const Line& line) {
    return line.score >= 0.7f && count_letters(line.text) >= 5;
}

class BodyBuilder {
  public:
    BodyBuilder(std::vector<PageEntry> entries, const PageImages& images)
        : entries_(std::move(entries)), images_(images), picture_(images) {
        for (std::size_t i = 1; i < entries_.size(); ++i)
            repeated_rows_.push_back(table_continues_previous_page(entries_[i - 1], entries_[i]));
        repeated_rows_.insert(repeated_rows_.begin(), 0);
        for (std::size_t i = 0; i < entries_.size(); ++i)
            if (repeated_rows_[i] != 0) entries_[i].page_break = false;
    }

    Result<Document> build() {
        for (index_ = 0; index_ < entries_.size(); ++index_) {
            picture_.turn_to(entry().position);
            if (entry().paper.image_page)
                TRY(add_whole_page_picture());
            else
                add_page();
        }
        document_.section = final_section(entries_);
        document_.section.start = next_start_;
        numbering_.write_definitions(document_);
        return std::move(document_);
    }

  private:
    const PageEntry& entry() const { return entries_[index_]; }
    bool section_ends_here() const { return ends_section(entries_, index_); }
    bool is_last_block() const { return block_ + 1 == entry().blocks.size(); }

    void add(Paragraph paragraph) {
        document_.body.emplace_back(std::move(paragraph));
        if (is_last_block() && section_ends_here())
            end_section(page_section(entry()), Section::Start::Default);
    }

    // Ends the section with the paragraph that was added last. `next`: how the following one
    // starts; one that starts in the middle of a page must not begin a new page.
    void end_section(Section section, Section::Start next) {
        section.start = std::exchange(next_start_, next);
        std::get<Paragraph>(document_.body.back()).section = section;
    }

    Result<std::size_t> add_picture(const RgbImage& image) {
        EncodedPicture encoded = TRY(encode_picture(image));
        return document_.media.add(encoded.bytes, std::move(encoded.extension));
    }

    Result<> add_whole_page_picture() {
        if (!images_.rendered) return fail("Thiếu bộ đọc trang Word dạng ảnh");
        const RgbImage image = TRY(images_.rendered(entry().position));
        const PageGeometry& paper = entry().paper;
        const auto w = static_cast<float>(image.width()), h = static_cast<float>(image.height());
        const float twips =
            std::min(static_cast<float>(paper.width) / w, (static_cast<float>(paper.height) - 30) / h);
        const auto extent = [&](float pixels) {
            return to_integer<std::uint32_t>(std::round(twips * pixels * 635));
        };
        const std::size_t media = TRY(add_picture(image));
        Paragraph paragraph;
        paragraph.align = Align::Center;
        paragraph.runs.push_back({{}, Picture{media, extent(w), extent(h)}});
        document_.body.emplace_back(std::move(paragraph));
        if (index_ + 1 < entries_.size()) end_section(page_section(entry()), Section::Start::Default);
        return {};
    }

    void add_page() {
        if (entry().blocks.empty()) {
            Paragraph empty;
            empty.page_break_before = entry().page_break;
            document_.body.emplace_back(std::move(empty));
            if (section_ends_here()) end_section(page_section(entry()), Section::Start::Default);
            return;
        }
        for (block_ = 0; block_ < entry().blocks.size(); ++block_)
            std::visit([this](const auto& block) { add_block(block); }, entry().blocks[block_]);
    }

    bool breaks_page() const { return block_ == 0 && entry().page_break; }

    void add_block(const ParagraphEntry& block) {
        Paragraph paragraph = build_docx_paragraph(block.paragraph, entry().text_width(), numbering_);
        paragraph.page_break_before = breaks_page();
        add(std::move(paragraph));
    }

    void add_block(const ColumnSection& block) {
        if (block.paragraphs.empty()) return;
        const bool section_is_new =
            document_.body.empty() || (block_ == 0 && index_ > 0 && ends_section(entries_, index_ - 1));
        if (!section_is_new) {  // what stands before has one column
            document_.body.emplace_back(spacer_paragraph(0));
            end_section(page_section(entry()),
                        breaks_page() ? Section::Start::NextPage : Section::Start::Continuous);
        }
        for (const layout::ParagraphBlock& paragraph : block.paragraphs)
            document_.body.emplace_back(build_docx_paragraph(paragraph, entry().text_width(), numbering_));
        if (is_last_block() && index_ + 1 == entries_.size())
            return;  // the document's own section has the columns
        Section section = page_section(entry());
        section.columns = static_cast<std::uint32_t>(std::max<std::uint64_t>(1, block.column_count));
        section.column_spacing = static_cast<std::uint32_t>(block.column_spacing);
        end_section(section, is_last_block() ? Section::Start::Default : Section::Start::Continuous);
    }

    void add_block(const ImageBlock& block) {
        const bool used = used_pictures_.contains(&block);
        const RgbImage* image = used ? nullptr : picture_.image();
        auto paragraph =
            image ? build_docx_picture_paragraph(
                        *image, {block.bbox, twips_a_pixel(), entry().text_width(), block.is_seal, {}},
                        document_.media)
                  : std::nullopt;
        const bool needed = breaks_page() || (is_last_block() && section_ends_here());
        if (!paragraph && !needed) return;
        if (!paragraph) paragraph.emplace();
        paragraph->page_break_before = breaks_page();
        add(std::move(*paragraph));
    }

    void add_block(const TableBlock& block) {
        begin_table();
        const auto picture = picture_.for_table();
        Table table = write_docx_table(*entry().page, block, picture ? &*picture : nullptr);
        const std::uint64_t repeated = block_ == 0 ? repeated_rows_[index_] : 0;
        Table* previous =
            repeated && !document_.body.empty() ? std::get_if<Table>(&document_.body.back()) : nullptr;
        if (previous) {
            const auto first = table.rows.begin() + static_cast<std::ptrdiff_t>(
                                                        std::min<std::size_t>(repeated, table.rows.size()));
            std::move(first, table.rows.end(), std::back_inserter(previous->rows));
        } else {
            document_.body.emplace_back(std::move(table));
        }
        end_table(140);
    }

    void add_block(const TwoColumnBlock& block) {
        begin_table();
        Table table;
        table.align = Align::Center;
        table.margins = {20, 60, 20, 60};
        Row row{.header = false, .can_split = false, .cells = {}};
        for (const layout::BlockColumn& column : block.columns) {
            Cell cell;
            cell.width = std::max(600u, static_cast<std::uint32_t>(column.width_twips));
            const std::uint32_t width = std::min(entry().text_width(), cell.width - 120);
            for (const layout::ParagraphBlock& paragraph : column.paragraphs)
                cell.paragraphs.push_back(build_docx_paragraph(paragraph, width, numbering_));
            table.width += cell.width;
            table.grid.push_back(cell.width);
            row.cells.push_back(std::move(cell));
        }
        if (block.kind == layout::TwoColumnKind::Signature)
            if (auto picture = signature_picture(block, row.cells[1].width - 120)) {
                auto& paragraphs = row.cells[1].paragraphs;
                const auto name = paragraphs.begin() + static_cast<std::ptrdiff_t>(picture->name);
                name->spacing->before = 0;  // the room that was left for a signature
                paragraphs.insert(name, std::move(picture->paragraph));
            }
        table.rows.push_back(std::move(row));
        document_.body.emplace_back(std::move(table));
        end_table(block.kind == layout::TwoColumnKind::Header ? 140 : 120);
    }

    // A table cannot carry a page break.
    void begin_table() {
        if (!breaks_page()) return;
        Paragraph paragraph = spacer_paragraph(0);
        paragraph.page_break_before = true;
        paragraph.keep_with_next = true;
        document_.body.emplace_back(std::move(paragraph));
    }

    // Nor a section; and two tables without a paragraph between them would become one.
    void end_table(std::int32_t space_after) {
        if (is_last_block() && section_ends_here()) return add(spacer_paragraph(0));
        const bool next_begins_apart = is_last_block() && index_ + 1 < entries_.size() &&
                                       (entries_[index_ + 1].page_break || repeated_rows_[index_ + 1] != 0);
        if (!next_begins_apart) document_.body.emplace_back(spacer_paragraph(space_after));
    }

    // How large a pixel of the page picture is on paper.
    float twips_a_pixel() const {
        return static_cast<float>(entry().paper.width) /
               static_cast<float>(std::max<std::uint64_t>(entry().page->width, 1));
    }

    // The picture of the signature and the seal for the column where someone signs, and the
    // paragraph that it stands before: the name.
    struct SignaturePicture {
        std::size_t name = 0;
        Paragraph paragraph;
    };

    std::optional<SignaturePicture> signature_picture(const layout::TwoColumnBlock& block,
                                                      std::uint32_t width) {
        constexpr float least_room = 30;  // pixels between office and name
        const auto& signer = block.columns[1].paragraphs;
        std::size_t name = 0;
        float room = least_room;
        for (std::size_t i = 1; i < signer.size(); ++i)
            if (const float gap = signer[i].box.y0 - signer[i - 1].box.y1; gap > room) {
                name = i;
                room = gap;
            }
        if (name == 0) return std::nullopt;
        const auto page_width = static_cast<float>(entry().page->width);
        const Box band{0.45f * page_width, signer[name - 1].box.y1, 0.97f * page_width, signer[name].box.y1};
        Box region = band;
        std::vector<const ImageBlock*> parts;
        for (std::size_t i = block_ + 1; i < entry().blocks.size(); ++i) {
            const auto* part = std::get_if<ImageBlock>(&entry().blocks[i]);
            if (!part || shared_area(part->bbox, band) < 0.4f * part->bbox.width() * part->bbox.height())
                continue;
            region = united(region, part->bbox);
            parts.push_back(part);
        }
        PictureCut cut{region, twips_a_pixel(), width, true, {}};
        for (const Line& line : entry().page->lines)
            if (is_print(line)) cut.print.push_back(polygon_box(line.polygon));
        const RgbImage* image = picture_.image();
        auto picture = image ? build_docx_picture_paragraph(*image, cut, document_.media) : std::nullopt;
        if (!picture) return std::nullopt;
        used_pictures_.insert(parts.begin(), parts.end());
        return SignaturePicture{name, std::move(*picture)};
    }

    std::vector<PageEntry> entries_;
    std::vector<std::uint64_t> repeated_rows_;  // by entry: header rows that a continued table repeats
    const PageImages& images_;
    PagePicture picture_;
    Document document_;
    DocxNumberingState numbering_;
    std::size_t index_ = 0;                     // of the entry
    std::size_t block_ = 0;                     // of its block
    std::set<const ImageBlock*> used_pictures_;  // that stand in a signature already
    Section::Start next_start_ = Section::Start::Default;
};

bool is_picture(const layout::PageBlock& block) {
    return std::holds_alternative<ImageBlock>(block);
}

}  // namespace

Result<Document> build_docx_document(std::span<const Page> source,
                                     std::span<const PageGeometry> source_geometry,
                                     const PageImages& images) {
    std::vector<Page> pages(source.begin(), source.end());
    std::vector<PageGeometry> geometry(source_geometry.begin(), source_geometry.end());
    strip_running_page_numbers(pages, geometry);
    pages = repair_ipa_in_lines(std::move(pages));
    derive_page_margins(pages, geometry);

    std::vector<layout::SynthesizedPage> synthesized;
    std::vector<PrintSizes> print;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        layout::SynthesisOptions options;
        if (i < geometry.size())
            options.content_width_twips = text_width(geometry[i].width, geometry[i].margins);
        options.has_page_image = images.has_stored && images.has_stored(i);
        synthesized.push_back(layout::synthesize_page_blocks(pages[i], options));
        if (!options.has_page_image) std::erase_if(synthesized.back().blocks, is_picture);
        const PageGeometry a4;
        print.emplace_back(pages[i], i < geometry.size()          ? geometry[i].width
                                     : synthesized[i].landscape ? a4.height
                                                                : a4.width);
    }
    settle_font_sizes(synthesized, print);
    std::vector<PageEntry> entries = make_page_entries(pages, geometry, std::move(synthesized));
    join_paragraphs_across_pages(entries);
    return BodyBuilder(std::move(entries), images).build();
}

}  // namespace lumora::docx
