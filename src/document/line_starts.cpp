/*
 * Tells where the first and the later lines of a paragraph begin: a list item is placed by its
 * indents and the measured width of its marker, any other paragraph by its indents alone.
 */
#include "document/line_starts.h"

#include <algorithm>

#include "base/numbers.h"
#include "document/print/type_width.h"

namespace lumora::document {
namespace {

// With the blank behind it.
std::int32_t marker_width(const layout::ParagraphBlock& block) {
    const float ems = text_width_in_ems(block.list_marker.value_or("•") + " ", {}, block.typeface);
    return to_integer<std::int32_t>(ems * static_cast<float>(block.font_size) * 11);
}

}  // namespace

ItemPlace item_place(const layout::ParagraphBlock& block) {
    const auto marker = static_cast<std::int32_t>(block.marker_indent);
    const std::int32_t own = marker_width(block);
    if (block.wraps_to_margin) return {0, marker, marker + own};
    // The text could not begin closer: a tab would lead it to the next stop.
    const std::int32_t hanging = std::max(static_cast<std::int32_t>(block.hanging_indent), own);
    return {marker + hanging, -hanging, marker + hanging};
}

LineStarts line_starts(const layout::ParagraphBlock& block) {
    if (block.is_list_item) {
        const ItemPlace place = item_place(block);
        // The marker is taken to end right before the text, not to begin at its indent: with
        // indent 360, hanging 500 and a marker of 300, the first line counts from 560.
        return {place.text - marker_width(block), place.left};
    }
    const auto left = static_cast<std::int32_t>(block.left_indent);
    return {left + static_cast<std::int32_t>(block.first_line_indent) -
                static_cast<std::int32_t>(block.hanging_indent),
            left};
}

}  // namespace lumora::document
