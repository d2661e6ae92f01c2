#pragma once

#include <vector>

#include "store/records.h"

namespace lumora {

// The lines of a page for reading as plain text. They are stored row by row; where prose runs
// in columns, each column comes whole here, the left one first. Everything else keeps its place.
[[nodiscard]] std::vector<const Line*> lines_by_columns(const Page& page);

}  // namespace lumora
