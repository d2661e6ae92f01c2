#pragma once

#include <optional>
#include <span>

#include "ocr/rows/page_rows.h"
#include "ocr/rows/rules.h"

namespace lumora::ocr {

// The short rule that official documents have below the name of the office, the motto and the
// subject: it stands alone and centred close below the text, and is hardly longer than that.
// `rows` are all rows of the page, `row` is one of them.
[[nodiscard]] std::optional<Blob> find_rule_below(const Row& row, std::span<const Row> rows,
                                                  const Rules& rules);

}  // namespace lumora::ocr
