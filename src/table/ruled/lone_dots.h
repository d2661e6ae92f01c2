#pragma once

#include "table/ruled/rules.h"

namespace lumora::table {

// Whether dots stand in a row at `y` all the way from x0 to x1, with blank above and below: what a scan or
// a fax leaves of a dotted rule, however many dots it lost.
[[nodiscard]] bool has_lone_dots(const WiredRules& page, int y, int x0, int x1);

}  // namespace lumora::table
