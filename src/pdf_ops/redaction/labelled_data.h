#pragma once

#include <span>

#include "pdf_ops/redaction/passages.h"

namespace lumora::pdf_ops {

// Covers names, birth dates and addresses that a label announces, wherever it stands: in a form, in
// the cell beside or above, in a sentence. `passages`: of the page.
void find_labelled_data(SearchedPage& page, std::span<const Passage> passages);

}  // namespace lumora::pdf_ops
