#pragma once

#include <span>

#include "layout/page/body_context.h"

namespace lumora::layout {

// Takes the rows from `first` on that form two columns side by side and appends them as one
// block: the head of a document, signatures or two texts.
// Lines of `pending` that belong to it are taken back. Rows that turn out to be no columns
// go to `pending`. Returns the first row that it did not take.
[[nodiscard]] std::size_t take_column_block(std::span<const Row> rows, std::size_t first, LineList& pending,
                                            const BodyContext& body);

}  // namespace lumora::layout
