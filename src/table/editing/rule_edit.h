#pragma once

#include <string_view>

#include "base/result.h"
#include "store/records.h"

namespace lumora::table {

// One stroke of the table pen or of the segment eraser. Drawing splits the cells that the rule
// crosses, with a new row or column where needed. Erasing merges the cells on both sides, or
// where these form no rectangle only hides the line. The page stays as it was on failure.
[[nodiscard]] Result<> apply_rule_segment_edit(Page& page, std::string_view table_id, const TableRule& rule,
                                               bool erase);

}  // namespace lumora::table
