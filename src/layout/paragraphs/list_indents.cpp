#include "layout/paragraphs/list_indents.h"

#include <algorithm>
#include <vector>

#include "base/numbers.h"
#include "wording/list_marker.h"

namespace lumora::layout {
namespace {

// Items whose left edges lie close together share their indents.
void indent_column(const ParagraphMeasures& m, std::span<ParagraphBlock* const> items) {
    const float distance = std::max(items[items.size() / 2]->marker_x - m.left, 0.0f);
    const bool at_margin = distance <= m.indent_step();
    const std::uint64_t base = at_margin ? 360 : std::max<std::uint64_t>(m.twips(distance, 1800), 360);
    const std::uint64_t level_indent = at_margin ? 540 : base + 360;
    std::uint64_t hanging = 0;
    for (const ParagraphBlock* item : items) hanging = std::max(hanging, item->hanging_indent);
    for (ParagraphBlock* item : items) {
        item->list_level = wording::list_marker_level(*item->list_marker, level_indent).level;
        item->left_indent = base + hanging;
        item->hanging_indent = hanging;
        item->marker_indent = at_margin ? 0 : base;
    }
}

void indent_list(const ParagraphMeasures& m, std::span<ParagraphBlock> list) {
    std::vector<ParagraphBlock*> items;
    for (ParagraphBlock& item : list) items.push_back(&item);
    std::ranges::stable_sort(items, TotalOrder{}, &ParagraphBlock::marker_x);
    for (auto begin = items.begin(); begin != items.end();) {
        const auto apart = [&](const ParagraphBlock* item, const ParagraphBlock* next) {
            return next->marker_x - item->marker_x > 0.4f * m.indent_step();
        };
        auto end = std::adjacent_find(begin, items.end(), apart);
        if (end != items.end()) ++end;
        indent_column(m, {begin, end});
        begin = end;
    }
}

}  // namespace

void indent_lists(const ParagraphMeasures& measures, std::span<ParagraphBlock> paragraphs) {
    // One long item shows how all lists of the page are set.
    const bool wraps_to_margin = std::ranges::any_of(paragraphs, &ParagraphBlock::wraps_to_margin);
    for (ParagraphBlock& paragraph : paragraphs)
        paragraph.wraps_to_margin = wraps_to_margin && paragraph.is_list_item;
    for (auto begin = paragraphs.begin(); begin != paragraphs.end();) {
        begin = std::find_if(begin, paragraphs.end(), [](const ParagraphBlock& p) { return p.is_list_item; });
        const auto end =
            std::find_if(begin, paragraphs.end(), [](const ParagraphBlock& p) { return !p.is_list_item; });
        if (begin != end) indent_list(measures, {begin, end});
        begin = end;
    }
}

}  // namespace lumora::layout
