#pragma once

#include "table/ruled/rules.h"

namespace lumora::table {

// Whether dots stand in a row at `y` all the way from x0 to x1, with blank above and below: what a scan or
// a fax leaves of a dotted rule, however many dots it lost.
[[nodiscard]] bool has_lone_dots(const WiredRules& page, int y, int x0, int x1);

// Whether there is ink in a block of `width` pixels, in the rows `from` to `to`.
[[nodiscard]] bool has_ink(const WiredRules& page, int left, int width, int from, int to);

}  // namespace lumora::table
