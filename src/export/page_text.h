#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/records.h"

namespace lumora {

struct TextPart {
    std::string line;
    std::optional<std::size_t> table;  // in the page's list; then there is no line
};

// A page as plain text, in the order in which it is read: columns, letterheads and signatures one
// side after the other, pieces that stand on one line of a paragraph together, and tables in their
// places. What a table holds is left to it; no other line is left out.
[[nodiscard]] std::vector<TextPart> page_text(const Page& page);

}  // namespace lumora
