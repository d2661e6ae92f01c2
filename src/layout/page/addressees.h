#pragma once

#include <span>

#include "layout/page/body_context.h"

namespace lumora::layout {

// "Kính gửi:" and several recipients below each other, beside the words or under them. Takes such rows from
// `first` on, each recipient at its place on the page, after what is pending. Returns the first row that it
// did not take.
[[nodiscard]] std::size_t take_addressees(std::span<const Row> rows, std::size_t first, LineList& pending,
                                          const BodyContext& body);

}  // namespace lumora::layout
