#pragma once

#include <vector>

#include "base/result.h"
#include "ocr/reading/line_reader.h"
#include "ocr/rows/page_rows.h"

namespace lumora::ocr {

// Reads a doubtful row again as one of the lines that offices write around a signature, if its picture
// speaks for that: "(Ký, ghẠrõ họ tên)" becomes "(Ký, ghi rõ họ tên)" below a seal's edge.
[[nodiscard]] Result<> settle_signing_row(std::vector<Letter>& letters, const LineReader& reader,
                                          const Page& page, const Row& row);

}  // namespace lumora::ocr
