#pragma once

#include "pdf_ops/redaction/searched_page.h"

namespace lumora::pdf_ops {

// Lists of people: one label for a whole column. `list`: of the page before, then of this one.
void find_in_lists(SearchedPage& page, OpenList* list);

}  // namespace lumora::pdf_ops
