#pragma once

#include <span>

#include "store/records.h"

// What pens and dust leave in the text. Lines that somebody corrected stay as they are.
namespace lumora::layout {

// Whether a line is a signature that was read as text, such as "0 0 0 0" or "√VV^". `lines` are all of the
// page.
[[nodiscard]] bool is_signature(const Line& line, std::span<const Line> lines, float line_height);

// Official texts end with "./." and the initials of whoever checked them. Takes off what was read
// from the initials.
void drop_initials(Line& line);

}  // namespace lumora::layout
