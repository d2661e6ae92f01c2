#pragma once

#include <span>

#include "layout/page/body_context.h"

namespace lumora::layout {

// "Chức vụ      Giám đốc" or "03/2021 - nay      Công ty Thép Gia Sàng": short labels at the
// margin, each beside its text, which may go on below itself. Takes such rows from `first` on as
// paragraphs that hang behind their labels, after what is pending, and returns the first row that it did not
// take.
[[nodiscard]] std::size_t take_labelled_rows(std::span<const Row> rows, std::size_t first, LineList& pending,
                                             const BodyContext& body);

}  // namespace lumora::layout
