#pragma once

#include <cstdint>
#include <set>
#include <vector>

namespace lumora::pdf_ops {

// The pages that a page tool works on. Even and odd go by page numbers, which start at 1.
enum class PageScope : std::uint8_t { CurrentPage, SelectedPages, AllPages, EvenPages, OddPages };

// Ascending indexes from 0. Without any selected page the current one counts.
[[nodiscard]] std::vector<std::size_t> collect_page_indices_for_scope(std::size_t page_count,
                                                                      std::size_t current_page,
                                                                      const std::set<std::size_t>& selected,
                                                                      PageScope scope);

}  // namespace lumora::pdf_ops
