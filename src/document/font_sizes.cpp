#include "document/font_sizes.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/percentile_of.h"

namespace lumora::document {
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

bool in_page_margin_region(const Page& page, const ParagraphBlock& paragraph) {
    const float area = std::max(1.0f, paragraph.box.width() * paragraph.box.height());
    return std::ranges::any_of(page.layout_regions, [&](const LayoutRegion& region) {
        const bool margin = region.role == LayoutRole::Header || region.role == LayoutRole::Footer;
        return margin && shared_area(polygon_box(region.polygon), paragraph.box) >= 0.45f * area;
    });
}

// Notes and running heads: they may be smaller than the body, but never larger.
bool is_side_text(const Page& page, const ParagraphBlock& paragraph) {
    return paragraph.in_margin || in_page_margin_region(page, paragraph);
}

// Half-points for a size in points.
std::uint64_t usual_size(float points) {
    float best = 7;
    for (const float size : {8.0f,  9.0f,  10.0f, 11.0f, 12.0f, 13.0f, 14.0f, 16.0f, 18.0f, 20.0f,
                             22.0f, 24.0f, 26.0f, 28.0f, 32.0f, 36.0f, 40.0f, 48.0f, 60.0f, 72.0f})
        if (std::abs(size - points) < std::abs(best - points)) best = size;
    return static_cast<std::uint64_t>(best * 2);
}

// The same where many lines were measured: some people also use 12.5 or 13.5 points.
std::uint64_t exact_size(float points) {
    const float half = std::floor(points) + 0.5f;
    const bool between = std::abs(points - half) <= 0.15f && half > 10 && half < 14;
    return between ? static_cast<std::uint64_t>(half * 2) : usual_size(points);
}

constexpr float clear_difference = 1.5f;  // points; a smaller one is one of measuring

// One paragraph with what the page says about it.
struct SizedParagraph {
    ParagraphBlock* paragraph = nullptr;
    bool is_side_text = false;
    std::optional<float> printed;   // points
    std::optional<float> distance;  // of the lines, in points

    [[nodiscard]] bool is_body() const { return !paragraph->heading_level && !is_side_text; }
};

// A line with few words says little of its size. Between two of one size it has theirs.
void borrow_sizes(std::span<SizedParagraph> paragraphs) {
    for (std::size_t i = 1; i + 1 < paragraphs.size(); ++i) {
        const auto above = paragraphs[i - 1].printed, below = paragraphs[i + 1].printed;
        if (!paragraphs[i].printed && above && below && std::abs(*above - *below) < clear_difference)
            paragraphs[i].printed = (*above + *below) / 2;
    }
}

// Letters that were not read make a large line seem larger still; none is larger than its line.
std::optional<float> printed_size(const ParagraphBlock& p, const PrintSizes& print) {
    constexpr float surely_measured = 20;
    const auto size = print.size_in(p.box);
    if (!size || *size <= surely_measured) return size;
    const auto lines = static_cast<float>(std::max<std::uint64_t>(p.line_count, 1));
    return std::max(surely_measured, std::min(*size, print.points(p.box.height()) / lines));
}

// Large lines by their height, for pages without any measured word.
void guess_sizes(std::span<const SizedParagraph> paragraphs) {
    constexpr float usual_size = 24, alike = 0.13f;
    const auto height = [](const SizedParagraph& p) {
        return p.paragraph->box.height() /
               static_cast<float>(std::max<std::uint64_t>(p.paragraph->line_count, 1));
    };
    const float usual = std::max(percentile_of(paragraphs, 0.5, height), 1.0f);
    for (const SizedParagraph& p : paragraphs)
        if (const float ratio = std::min(height(p) / usual, 1.6f); ratio > 1 + alike)
            p.paragraph->font_size = to_integer<std::uint64_t>(std::round(usual_size * ratio));
}

std::vector<SizedParagraph> measure_paragraphs(std::span<layout::SynthesizedPage> pages,
                                               std::span<const PrintSizes> print) {
    std::vector<SizedParagraph> paragraphs;
    for (std::size_t i = 0; i < pages.size(); ++i)
        for_each_flowing_paragraph(pages[i].blocks, [&](ParagraphBlock& p) {
            paragraphs.push_back({&p, is_side_text(*pages[i].page, p), printed_size(p, print[i]),
                                  print[i].line_distance_in(p.box)});
        });
    borrow_sizes(paragraphs);
    guess_sizes(paragraphs);
    return paragraphs;
}

// How much a paragraph says of the usual size: the name on a certificate little, however large it is.
std::size_t weight_of(const ParagraphBlock& p) {
    constexpr std::size_t few_characters = 24, most = 6;
    return p.heading_level ? 1 : std::clamp<std::size_t>(p.text.size() / few_characters, 1, most);
}

// The usual size of those paragraphs that count, in points. Long ones count more.
struct CommonSize {
    float points = 0;
    bool printed = false;  // measured, not guessed
};

template <typename Counts>
std::optional<CommonSize> common_size(std::span<const SizedParagraph> paragraphs, Counts counts) {
    std::vector<float> printed, guessed;
    for (const SizedParagraph& p : paragraphs) {
        if (!counts(p)) continue;
        const std::size_t weight = weight_of(*p.paragraph);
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

// `usual`: of all print, also that of tables, in points. The name of a restaurant above its menu is no body
// text.
DocumentSizes find_document_sizes(std::span<const SizedParagraph> paragraphs, std::optional<float> usual) {
    constexpr float much_larger = 1.6f;
    const auto is_display = [&](const auto& p) { return usual && p.printed > much_larger * *usual; };
    auto body = common_size(paragraphs, [&](const auto& p) { return p.is_body() && !is_display(p); });
    if (!body && usual) body = CommonSize{*usual, true};
    const auto heading =
        common_size(paragraphs, [](const auto& p) { return p.paragraph->heading_level.value_or(0) != 0; });
    const auto title = common_size(paragraphs, [](const auto& p) { return p.paragraph->heading_level == 0; });

    DocumentSizes sizes;
    // A guess next to 12 points means 12 points.
    if (body && (body->printed || body->points < 11 || body->points > 13))
        sizes.body = body->printed ? exact_size(body->points) : usual_size(body->points);
    sizes.printed = body && body->printed;
    sizes.heading = std::max(sizes.body, heading ? usual_size(heading->points) : 0);
    sizes.title = title && title->printed ? sizes.heading : std::max(sizes.body + 4, sizes.heading);
    if (title) sizes.title = std::max(sizes.title, usual_size(title->points));
    return sizes;
}

std::optional<float> usual_print(std::span<const layout::SynthesizedPage> pages,
                                 std::span<const PrintSizes> print) {
    std::vector<float> sizes;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const Page& page = *pages[i].page;
        const Box sheet{0, 0, static_cast<float>(page.width), static_cast<float>(page.height)};
        if (const auto size = print[i].size_in(sheet)) sizes.push_back(*size);
    }
    if (sizes.empty()) return std::nullopt;
    return percentile(std::move(sizes), 0.5);
}

constexpr float line_of_type = 1.15f;  // ems that Times New Roman takes for a single line

std::uint64_t size_of(const SizedParagraph& p, const DocumentSizes& sizes) {
    // Where most was measured, what could not be is too short to be guessed either.
    const std::uint64_t guessed = sizes.printed ? sizes.body : p.paragraph->font_size;
    const std::uint64_t own = p.printed ? usual_size(*p.printed) : guessed;
    if (p.paragraph->heading_level) {
        const std::uint64_t common = *p.paragraph->heading_level == 0 ? sizes.title : sizes.heading;
        const bool stands_out =
            p.printed && std::abs(*p.printed - static_cast<float>(common) / 2) >= clear_difference;
        return stands_out ? std::max(own, sizes.body) : common;
    }
    // The name on a certificate, the title of an article that stands at the top like a running head.
    const float much_larger = p.paragraph->bold ? 1.2f : 1.35f;
    const bool display = p.printed && p.paragraph->line_count <= (p.paragraph->bold ? 3 : 2) &&
                         *p.printed > much_larger * static_cast<float>(sizes.body) / 2;
    if (p.is_side_text && !display) return std::min(own, sizes.body);
    // Footnotes and the small print of a form.
    const bool small_print = p.printed && *p.printed + clear_difference < static_cast<float>(sizes.body) / 2;
    return small_print || display ? own : sizes.body;
}

// In 240ths of a line, the same for all body text. Some typefaces take less room than Times New Roman.
void settle_line_spacing(std::span<const SizedParagraph> paragraphs) {
    constexpr float closest = 0.85f, as_good_as_single = 0.96f;
    std::vector<float> spacings, short_ones;  // of paragraphs with many lines and with two
    for (const SizedParagraph& p : paragraphs) {
        if (!p.is_body() || !p.distance || !p.printed || p.paragraph->line_count < 2) continue;
        const float size = static_cast<float>(p.paragraph->font_size) / 2;
        (p.paragraph->line_count > 2 ? spacings : short_ones).push_back(*p.distance / (size * line_of_type));
    }
    if (spacings.empty()) spacings = std::move(short_ones);
    // Single lines keep their distance by the room between them.
    float lines = spacings.empty() ? 1 : clamp_to(percentile(spacings, 0.5), closest, 2.5f);
    if (lines > as_good_as_single) lines = std::max(lines, 1.0f);
    for (const SizedParagraph& p : paragraphs)
        if (!p.is_side_text || p.paragraph->line_count == 1)
            p.paragraph->line_spacing = to_integer<std::uint32_t>(lines * 240);
}

// A letterhead and a signature keep the sizes of their lines; those that differ no more than by measuring
// share one. A line too short to be measured has that of the line above it, the first that of the next.
// Who signs is never set larger than the text: a name seems so when it is misread below a seal.
void size_columns(layout::TwoColumnBlock& block, const PrintSizes& print, std::uint64_t usual) {
    constexpr float alike = 0.5f;
    std::vector<float> measured;
    for (const layout::BlockColumn& column : block.columns)
        for (const ParagraphBlock& p : column.paragraphs)
            if (const auto size = print.size_in(p.box)) measured.push_back(*size);
    const auto settled = [&](float own) {
        std::vector<float> shared;
        std::ranges::copy_if(measured, std::back_inserter(shared),
                             [&](float size) { return std::abs(size - own) <= alike; });
        const std::uint64_t size = usual_size(percentile(std::move(shared), 0.5));
        return block.kind == layout::TwoColumnKind::Signature ? std::min(size, usual) : size;
    };
    for (layout::BlockColumn& column : block.columns) {
        std::optional<std::uint64_t> size;
        for (const ParagraphBlock& p : column.paragraphs)
            if (const auto own = print.size_in(p.box); own && !size) size = settled(*own);
        for (ParagraphBlock& p : column.paragraphs) {
            if (const auto own = print.size_in(p.box)) size = settled(*own);
            p.font_size = size.value_or(usual);
            p.line_spacing = 240;
        }
    }
}

// Tables whose print differs no more than by measuring share a size.
void size_tables(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print,
                 std::uint64_t body) {
    struct SizedTable {
        layout::TableBlock* block;
        std::optional<float> printed;
    };
    std::vector<SizedTable> tables;
    std::vector<float> printed;
    for (std::size_t i = 0; i < pages.size(); ++i)
        layout::for_each_block(pages[i].blocks, [&](layout::PageBlock& block) {
            auto* table = std::get_if<layout::TableBlock>(&block);
            if (!table) return;
            const auto size = print[i].size_in(polygon_box(table->table->polygon));
            tables.push_back({table, size});
            if (size) printed.push_back(*size);
        });
    const float common = percentile(printed, 0.5);
    for (const SizedTable& table : tables) {
        constexpr float alike = 0.4f;
        if (!table.printed)
            table.block->font_size = body;
        else
            table.block->font_size =
                exact_size(std::abs(*table.printed - common) <= alike ? common : *table.printed);
    }
}

}  // namespace

void settle_font_sizes(std::span<layout::SynthesizedPage> pages, std::span<const PrintSizes> print) {
    const std::vector<SizedParagraph> paragraphs = measure_paragraphs(pages, print);
    const DocumentSizes sizes = find_document_sizes(paragraphs, usual_print(pages, print));
    for (const SizedParagraph& p : paragraphs) p.paragraph->font_size = size_of(p, sizes);
    settle_line_spacing(paragraphs);
    for (std::size_t i = 0; i < pages.size(); ++i)
        layout::for_each_block(pages[i].blocks, [&](layout::PageBlock& block) {
            if (auto* columns = std::get_if<layout::TwoColumnBlock>(&block);
                columns && columns->kind != layout::TwoColumnKind::SideBySide)
                size_columns(*columns, print[i], sizes.body);
        });
    size_tables(pages, print, sizes.body);
}

}  // namespace lumora::document
