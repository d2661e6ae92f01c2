#pragma once

#include <span>

#include "pdf_ops/pages/recognized_places.h"
#include "store/records.h"

namespace lumora::command {

// Takes every word out of a page that a covered area touches, wherever the page says it: in lines,
// cells and their records. A line or cell goes whole where it isn't known which words lie under it.
void leave_out_covered_text(Page& page, std::span<const pdf_ops::CoveredArea> areas);

}  // namespace lumora::command
