#pragma once

#include "store/records.h"

namespace lumora::docx {

// Recognition can put several rows of a table without rules into one. Where every cell of such
// a row has the same number of lines at the same heights, each line becomes a row of its own.
// Whether anything was parted.
bool split_stacked_rows(const Page& page, lumora::Table& table);

}  // namespace lumora::docx
