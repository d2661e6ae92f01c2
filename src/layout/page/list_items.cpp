#include "layout/page/list_items.h"

#include <cstdlib>

#include "wording/list_marker.h"

namespace lumora::layout {
namespace {

std::optional<std::int64_t> number_of(const ParagraphBlock& paragraph) {
    std::string marker = paragraph.list_marker.value_or("");
    if (!paragraph.is_list_item)
        if (const auto split = wording::split_list_marker(paragraph.text)) marker = split->marker;
    const auto numbers = wording::parse_dotted_heading_number(marker);
    if (!numbers || numbers->size() != 1) return std::nullopt;
    return static_cast<std::int64_t>(numbers->front());
}

void align(PageBlock& block, const PageBlock& neighbour) {
    auto* item = std::get_if<ParagraphEntry>(&block);
    const auto* row = std::get_if<ParagraphEntry>(&neighbour);
    if (!item || !row || !item->paragraph.is_list_item || row->paragraph.is_list_item) return;
    const auto own = number_of(item->paragraph), other = number_of(row->paragraph);
    constexpr std::int64_t most_entries = 3;  // in one row
    if (!own || !other || *own == *other || std::abs(*own - *other) > most_entries) return;
    write_out_marker(item->paragraph);
    item->paragraph.left_indent = row->paragraph.left_indent;
    item->paragraph.first_line_indent = row->paragraph.first_line_indent;
    item->paragraph.hanging_indent = row->paragraph.hanging_indent;
}

}  // namespace

void put_before(ParagraphBlock& paragraph, std::string_view text, TextStyle style) {
    if (paragraph.runs.empty())
        paragraph.runs.push_back({paragraph.text.size(), paragraph.bold, paragraph.italic});
    const std::uint64_t shift = text.size() + 1;
    for (TextRun& run : paragraph.runs) run.end += shift;
    for (Tab& tab : paragraph.tabs) tab.begin += shift, tab.end += shift;
    paragraph.runs.insert(paragraph.runs.begin(), {text.size(), style.bold, style.italic});
    paragraph.text.insert(0, " ").insert(0, text);
}

void write_out_marker(ParagraphBlock& item) {
    if (!item.is_list_item) return;
    put_before(item, *item.list_marker, {item.marker_bold, item.marker_italic});
    item.list_marker.reset();
    item.is_list_item = false;
    item.list_kind = ListKind::None;
    item.marker_indent = 0;
    item.wraps_to_margin = false;
}

void align_items_with_rows(std::span<PageBlock> blocks) {
    for (std::size_t i = 1; i < blocks.size(); ++i) align(blocks[i], blocks[i - 1]);
    for (std::size_t i = blocks.size(); i-- > 1;) align(blocks[i - 1], blocks[i]);
}

}  // namespace lumora::layout
