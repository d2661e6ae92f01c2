#pragma once

#include <string_view>

#include "store/records.h"

// What a person did to the lines of a page beside correcting texts, which have a status of their own: moved
// or framed lines, and the places of deleted ones. It is kept as a mark among the flags of a line.
namespace lumora {

void mark_hand_work(Line& line);

// Takes the line out. The mark goes to a line beside it; nothing tells it on a page that is then empty.
void remove_line_by_hand(Page& page, std::string_view line_id);

[[nodiscard]] bool has_hand_work(const Page& page);

}  // namespace lumora
