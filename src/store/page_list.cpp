#include "store/page_list.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace lumora {
namespace {

PagePositions range(std::size_t first, std::size_t count) {
    PagePositions positions;
    for (std::size_t i = first; i < first + count; ++i) positions.insert(positions.end(), i);
    return positions;
}

void turn_clockwise(PageSlot& slot) {
    const auto turn = [](NormRect& rect) { rect = turned_clockwise(rect, 1); };
    slot.rotation = (slot.rotation + 1) & 3;
    for (TextOverlay& text : slot.text_overlays) turn(text.rect);
    for (RedactionArea& area : slot.redactions) turn(area.rect);
    for (TextMark& mark : slot.text_marks) {
        for (NormRect& rect : mark.rects) turn(rect);
        mark.rotation = (mark.rotation + 1) & 3;
    }
    for (SignaturePlacement& signature : slot.signatures) {
        turn(signature.rect);
        signature.rotation = (signature.rotation + 1) & 3;
    }
}

}  // namespace

PageList share_pages(std::vector<PageSlot> slots) {
    PageList pages;
    pages.reserve(slots.size());
    for (PageSlot& slot : slots) pages.push_back(std::make_shared<const PageSlot>(std::move(slot)));
    return pages;
}

std::vector<PageSlot> copy_page_slots(const PageList& pages) {
    std::vector<PageSlot> slots;
    slots.reserve(pages.size());
    for (const SlotPointer& page : pages) slots.push_back(*page);
    return slots;
}

bool same_pages(const PageList& a, const PageList& b) {
    return std::ranges::equal(a, b,
                              [](const SlotPointer& x, const SlotPointer& y) { return x == y || *x == *y; });
}

PagePositions insert_page_slots(PageList& pages, std::size_t position, PageList added) {
    position = std::min(position, pages.size());
    pages.insert(pages.begin() + static_cast<std::ptrdiff_t>(position),
                 std::make_move_iterator(added.begin()), std::make_move_iterator(added.end()));
    return range(position, added.size());
}

bool remove_page_slots(PageList& pages, const PagePositions& positions) {
    PageList kept;
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (!positions.contains(i)) kept.push_back(pages[i]);
    if (kept.empty() || kept.size() == pages.size()) return false;
    pages = std::move(kept);
    return true;
}

std::optional<PagePositions> move_page_slots(PageList& pages, const PagePositions& positions,
                                             std::size_t target) {
    PageList block, order;
    std::size_t place = 0;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        const bool moved = positions.contains(i);
        (moved ? block : order).push_back(pages[i]);
        place += !moved && i < target;
    }
    order.insert(order.begin() + static_cast<std::ptrdiff_t>(place), block.begin(), block.end());
    if (block.size() == pages.size() || order == pages) return std::nullopt;
    pages = std::move(order);
    return range(place, block.size());
}

PagePositions duplicate_page_slots(PageList& pages, const PagePositions& positions,
                                   const std::function<std::uint64_t()>& take_slot_id) {
    PageList all;
    PagePositions copies;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        all.push_back(pages[i]);
        if (!positions.contains(i)) continue;
        PageSlot copy = *pages[i];
        copy.slot_id = take_slot_id();
        copies.insert(all.size());
        all.push_back(std::make_shared<const PageSlot>(std::move(copy)));
    }
    pages = std::move(all);
    return copies;
}

bool slot_matches_scan(const PageSlot& now, PageSlot scanned) {
    scanned.blank_verdict = now.blank_verdict;
    return now == scanned;
}

PageSlot turn_page_slot(PageSlot slot, std::uint8_t quarter_turns) {
    for (int turn = quarter_turns & 3; turn > 0; --turn) turn_clockwise(slot);
    return slot;
}

}  // namespace lumora
