#include "document/flow.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "layout/lines/line_view.h"
#include "wording/sentence.h"

namespace lumora::document {
namespace {

using layout::Alignment;
using layout::ParagraphBlock;

bool is_upper_or_digit(char32_t c) {
    return is_ascii_digit(c) || is_uppercase(c);
}

std::string_view trim_end(std::string_view text) {
    const std::string_view trimmed = trim(text);
    return text.substr(0, static_cast<std::size_t>(trimmed.data() + trimmed.size() - text.data()));
}

// Whether `next` goes on where `last` broke off. `at_the_break`: the one stands at the very end of
// a page or column, the other at the beginning of the next.
bool goes_on(const ParagraphBlock& last, const ParagraphBlock& next, bool at_the_break) {
    const auto stands_alone = [](const ParagraphBlock& p) {
        return p.heading_level || p.alignment == Alignment::Center || p.alignment == Alignment::Right ||
               p.keep_with_next || !p.tabs.empty();
    };
    if (stands_alone(last) || stands_alone(next) || next.is_list_item || next.first_line_indent != 0)
        return false;
    const std::string_view end = trim(last.text), start = trim(next.text);
    if (end.empty() || start.empty() || wording::ends_sentence(end)) return false;
    std::size_t position = 0;
    const char32_t c = next_character(start, position);
    if (is_lowercase(c) || std::u32string_view(U"),.;]").find(c) != std::u32string_view::npos) return true;
    return at_the_break && is_upper_or_digit(c) && last.bold == next.bold;
}

// Whether the first word of `next` had room at the end of `last`.
bool ends_early(const PageEntry& page, const ParagraphBlock& last, const ParagraphBlock& next) {
    const Line* end = nullptr;
    std::vector<float> rights;
    for (const Line& line : page.page->lines) {
        const Box box = polygon_box(line.polygon);
        rights.push_back(box.x1);
        if (last.box.contains(box.center()) && (!end || box.y0 > polygon_box(end->polygon).y0)) end = &line;
    }
    if (!end) return false;
    const Box box = polygon_box(end->polygon);
    const float letter = box.width() / static_cast<float>(count_characters(end->text));
    const float slack = 0.05f * static_cast<float>(page.page->width);
    return layout::had_room({box.x1 + slack, percentile(std::move(rights), 0.9)}, next.text, letter);
}

// The same for a line of its own in a column that ends at `right`.
bool ends_early(const ParagraphBlock& last, float right, const ParagraphBlock& next) {
    const float letter =
        last.box.width() / static_cast<float>(std::max<std::size_t>(count_characters(last.text), 1));
    return last.line_count == 1 && layout::had_room({last.box.x1 + 2 * letter, right}, next.text, letter);
}

bool meet_at_page_break(const PageEntry& page, const ParagraphBlock& last, const PageEntry& next_page,
                        const ParagraphBlock& next) {
    return last.box.y1 > 0.7f * static_cast<float>(page.page->height) &&
           next.box.y0 < 0.28f * static_cast<float>(next_page.page->height);
}

void append(ParagraphBlock& paragraph, const ParagraphBlock& next) {
    const std::string_view start = trim(next.text);
    const std::string_view rest = next.text;
    const auto skipped = static_cast<std::size_t>(start.data() - rest.data());
    const std::size_t kept = trim_end(paragraph.text).size();
    const bool close = std::string_view("?!]),.:;").find(start.front()) != std::string_view::npos;
    const std::size_t joint = kept + (close ? 0 : 1);

    const bool same_style = paragraph.bold == next.bold && paragraph.italic == next.italic;
    if (!paragraph.runs.empty() || !next.runs.empty() || !same_style) {
        if (paragraph.runs.empty()) paragraph.runs.push_back({kept, paragraph.bold, paragraph.italic});
        for (layout::TextRun& run : paragraph.runs) run.end = std::min<std::uint64_t>(run.end, kept);
        for (const layout::TextRun& run : next.runs)
            paragraph.runs.push_back(
                {joint + (run.end > skipped ? run.end - skipped : 0), run.bold, run.italic});
        if (next.runs.empty())
            paragraph.runs.push_back({joint + rest.size() - skipped, next.bold, next.italic});
    }
    paragraph.text.resize(kept);
    if (!close) paragraph.text += ' ';
    paragraph.text += rest.substr(skipped);
    paragraph.line_count += next.line_count;
    paragraph.box = next.box;
    paragraph.space_after = next.space_after;
    if (paragraph.alignment == Alignment::Left && next.alignment == Alignment::Justify)
        paragraph.alignment = Alignment::Justify;
}

ParagraphBlock* as_paragraph(layout::PageBlock& block) {
    auto* entry = std::get_if<layout::ParagraphEntry>(&block);
    return entry ? &entry->paragraph : nullptr;
}

ParagraphBlock* as_paragraph(ParagraphBlock& paragraph) {
    return &paragraph;
}

float top_of(const layout::PageBlock& block) {
    return block_top(block);
}

float top_of(const ParagraphBlock& paragraph) {
    return paragraph.box.y0;
}

// Joins what goes on at the top of the next column.
void join_across_columns(auto& blocks) {
    float right = 0;  // of the column
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        ParagraphBlock *last = as_paragraph(blocks[i - 1]), *next = as_paragraph(blocks[i]);
        if (last) right = std::max(right, last->box.x1);
        if (top_of(blocks[i]) >= top_of(blocks[i - 1])) continue;
        const float own_right = std::exchange(right, 0);
        if (!last || !next || !goes_on(*last, *next, true) || ends_early(*last, own_right, *next)) continue;
        append(*last, *next);
        blocks.erase(blocks.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

// Of the part that a word processor keeps on one page.
float block_height(const layout::PageBlock& block) {
    if (const auto* picture = std::get_if<layout::ImageBlock>(&block)) return picture->bbox.height();
    if (const auto* table = std::get_if<layout::TableBlock>(&block)) {
        const Box box = polygon_box(table->table->polygon);
        const auto rows = static_cast<float>(std::max<std::uint64_t>(table->table->rows, 1));
        return 2 * box.height() / rows;
    }
    if (const auto* columns = std::get_if<layout::TwoColumnBlock>(&block)) {
        float bottom = columns->top;
        for (const layout::BlockColumn& column : columns->columns)
            for (const ParagraphBlock& p : column.paragraphs) bottom = std::max(bottom, p.box.y1);
        return bottom - columns->top;
    }
    if (const auto* entry = std::get_if<layout::ParagraphEntry>(&block)) {
        constexpr std::uint64_t never_split = 3, kept = 2;  // lines
        const ParagraphBlock& p = entry->paragraph;
        const auto lines = static_cast<float>(std::max<std::uint64_t>(p.line_count, 1));
        return p.box.height() * (p.line_count <= never_split ? 1 : kept / lines);
    }
    return 0;
}

bool stand_side_by_side(const layout::PageBlock& a, const layout::PageBlock& b) {
    const auto *one = std::get_if<layout::TableBlock>(&a), *other = std::get_if<layout::TableBlock>(&b);
    if (!one || !other) return false;
    const Box left = polygon_box(one->table->polygon), right = polygon_box(other->table->polygon);
    return (left.x1 <= right.x0 || right.x1 <= left.x0) &&
           2 * shared_length(left.y0, left.y1, right.y0, right.y1) > std::min(left.height(), right.height());
}

// What must stand together at the start of a page.
float start_height(const std::vector<layout::PageBlock>& blocks) {
    float height = 0;
    for (const layout::PageBlock& block : blocks) {
        height += block_height(block);
        const auto* entry = std::get_if<layout::ParagraphEntry>(&block);
        if (!entry || !entry->paragraph.keep_with_next) break;
    }
    return height;
}

}  // namespace

void put_tables_side_by_side(std::vector<layout::PageBlock>& blocks, std::uint64_t text_width) {
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const auto first = blocks.begin() + static_cast<std::ptrdiff_t>(i);
        const auto is_next = [&](const layout::PageBlock& block) {
            return std::all_of(first, blocks.begin() + (&block - blocks.data()),
                               [&](const auto& table) { return stand_side_by_side(table, block); });
        };
        const auto end = std::find_if_not(first + 1, blocks.end(), is_next);
        if (end - first < 2) continue;
        layout::ColumnSection section{.column_count = static_cast<std::uint64_t>(end - first),
                                      .top = layout::block_top(*first),
                                      .are_pages = true};
        std::stable_sort(first, end, [](const layout::PageBlock& a, const layout::PageBlock& b) {
            return std::get<layout::TableBlock>(a).table->polygon[0].x <
                   std::get<layout::TableBlock>(b).table->polygon[0].x;
        });
        const std::uint64_t gaps = (section.column_count - 1) * section.column_spacing;
        for (auto block = first; block != end; ++block)
            std::get<layout::TableBlock>(*block).width_twips = (text_width - gaps) / section.column_count;
        section.blocks.assign(std::make_move_iterator(first), std::make_move_iterator(end));
        *first = std::move(section);
        blocks.erase(first + 1, end);
    }
}

float content_bottom(const PageEntry& entry) {
    float bottom = entry.notes_end;
    for (const Line& line : entry.page->lines) bottom = std::max(bottom, polygon_box(line.polygon).y1);
    for (const lumora::Table& table : entry.page->tables)
        bottom = std::max(bottom, polygon_box(table.polygon).y1);
    for (const layout::PageBlock& block : entry.blocks)
        if (const auto* picture = std::get_if<layout::ImageBlock>(&block))
            bottom = std::max(bottom, picture->bbox.y1);
    return bottom;
}

void keep_early_page_ends(std::span<PageEntry> entries) {
    constexpr float slack = 0.01f, usual_margin = 0.06f;  // of the page
    for (std::size_t i = 1; i < entries.size(); ++i) {
        const PageEntry& page = entries[i - 1];
        PageEntry& next = entries[i];
        if (!page.same_paper(next) || page.paper.image_page || next.paper.image_page || page.blocks.empty() ||
            next.blocks.empty())
            continue;
        const auto height = static_cast<float>(page.page->height);
        const float margin =
            static_cast<float>(usable_margins(page.paper).bottom) / static_cast<float>(page.paper.height);
        const float room = (1 - std::max(margin, usual_margin)) * height - content_bottom(page);
        if (room > slack * height + start_height(next.blocks)) next.page_break = true;
    }
}

void join_paragraphs_across_columns(std::vector<layout::PageBlock>& blocks) {
    for (layout::PageBlock& block : blocks) {
        if (auto* section = std::get_if<layout::ColumnSection>(&block)) join_across_columns(section->blocks);
        if (auto* articles = std::get_if<layout::TwoColumnBlock>(&block); articles && articles->by_columns)
            for (layout::BlockColumn& column : articles->columns) join_across_columns(column.paragraphs);
    }
}

void join_paragraphs_across_pages(std::vector<PageEntry>& entries) {
    for (std::size_t i = 0; i + 1 < entries.size();) {
        PageEntry &page = entries[i], &next = entries[i + 1];
        const bool connected = page.same_paper(next) && !page.paper.image_page && !next.paper.image_page &&
                               next.continues && !page.blocks.empty() && !next.blocks.empty();
        ParagraphBlock* last = connected ? as_paragraph(page.blocks.back()) : nullptr;
        ParagraphBlock* first = connected ? as_paragraph(next.blocks.front()) : nullptr;
        if (!last || !first || !goes_on(*last, *first, meet_at_page_break(page, *last, next, *first)) ||
            ends_early(page, *last, *first)) {
            ++i;
            continue;
        }
        append(*last, *first);
        next.blocks.erase(next.blocks.begin());
        if (next.blocks.empty()) {
            entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(i) + 1);
        } else {
            next.page_break = false;
            ++i;
        }
    }
}

}  // namespace lumora::document
