#pragma once

#include <span>

#include "pdf_ops/redaction/passages.h"

namespace lumora::pdf_ops {

// Names, homes and dates that no label announces belong to the person whose data stands beside, above or
// below them: "0912 345 678 | 12 Lý Thường Kiệt, phường Láng Hạ".
void find_nearby_data(SearchedPage& page, std::span<const Passage> passages);

}  // namespace lumora::pdf_ops
