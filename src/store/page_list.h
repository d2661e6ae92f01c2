#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "store/page_slots.h"

// The page list of an open document. Pages are never changed in place: lists share those that stayed
// the same, so fifty steps of undoing cost little and other threads may read a list without a lock.
namespace lumora {

using SlotPointer = std::shared_ptr<const PageSlot>;
using PageList = std::vector<SlotPointer>;
using PagePositions = std::set<std::size_t>;  // from 0

[[nodiscard]] PageList share_pages(std::vector<PageSlot> slots);
[[nodiscard]] std::vector<PageSlot> copy_page_slots(const PageList& pages);  // for writers
[[nodiscard]] bool same_pages(const PageList& a, const PageList& b);

// Puts pages before `position`, or at the end. Gives where they stand.
PagePositions insert_page_slots(PageList& pages, std::size_t position, PageList added);

// False, and nothing changed, when no page would go or none would stay.
bool remove_page_slots(PageList& pages, const PagePositions& positions);

// Moves pages as one block to where `target` is now. Gives where they stand; none when that changes
// nothing.
std::optional<PagePositions> move_page_slots(PageList& pages, const PagePositions& positions,
                                             std::size_t target);

// Puts a copy behind each page. Gives where the copies stand.
PagePositions duplicate_page_slots(PageList& pages, const PagePositions& positions,
                                   const std::function<std::uint64_t()>& take_slot_id);

// Whether a page is still as a tool found it; what was said of blankness doesn't count.
[[nodiscard]] bool slot_matches_scan(const PageSlot& now, PageSlot scanned);

// Turns a page clockwise with all that lies on it: what was covered stays covered.
[[nodiscard]] PageSlot turn_page_slot(PageSlot slot, std::uint8_t quarter_turns);

}  // namespace lumora
