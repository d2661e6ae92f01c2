#pragma once

#include <span>

#include "store/records.h"

namespace lumora::table {

// Whether a found grid is a table: rules may be part of a picture, and those who sign stand in columns, as do
// the answers to a question.
[[nodiscard]] bool is_accepted_candidate(const Table& table, std::span<const LayoutRegion> regions);

}  // namespace lumora::table
