#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "pdf_ops/markup/text_boxes.h"
#include "store/overlays.h"

// Marks snap to the words under a drag, as selected text does. Points are fractions of the page.
namespace lumora::pdf_ops {

// The words of a page. `blocks`, when known, names the block of text that the word of the same
// place belongs to; 0 is none. A drag that begins and ends in one block stays in it.
struct PageWords {
    std::span<const TextBox> boxes;
    std::span<const std::uint64_t> blocks;
};

// One rectangle for each stretch of selected words on a line; empty when no word lies near enough.
[[nodiscard]] std::vector<NormRect> snap_markup_to_text_lines(const PageWords& words, Point start, Point end);

// The same; where there are no words, a band along the drag. `free` leaves the words alone and
// gives the box of the drag itself.
[[nodiscard]] std::vector<NormRect> compute_smart_markup_rects(const PageWords& words, TextMarkKind kind,
                                                               Point start, Point end, bool free);

}  // namespace lumora::pdf_ops
