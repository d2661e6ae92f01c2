#pragma once

#include "base/geometry.h"
#include "pdf_ops/redaction/searched_page.h"

namespace lumora::pdf_ops {

// Forms have a box for every digit of a number, beside its label or right below it. Says whether they are
// there.
[[nodiscard]] bool take_boxed_digits(SearchedPage& page, const Box& label, SensitiveCategory category);

}  // namespace lumora::pdf_ops
