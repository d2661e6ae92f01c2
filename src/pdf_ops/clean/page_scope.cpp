#include "pdf_ops/clean/page_scope.h"

#include <algorithm>

namespace lumora::pdf_ops {

std::vector<std::size_t> collect_page_indices_for_scope(std::size_t page_count, std::size_t current_page,
                                                        const std::set<std::size_t>& selected,
                                                        PageScope scope) {
    if (page_count == 0) return {};
    std::vector<std::size_t> pages;
    for (std::size_t i = 0; i < page_count; ++i) {
        const bool even_number = i % 2 == 1;
        if (scope == PageScope::AllPages || (scope == PageScope::EvenPages && even_number) ||
            (scope == PageScope::OddPages && !even_number) ||
            (scope == PageScope::SelectedPages && selected.contains(i)))
            pages.push_back(i);
    }
    if (pages.empty() && scope != PageScope::EvenPages) pages = {std::min(current_page, page_count - 1)};
    return pages;
}

}  // namespace lumora::pdf_ops
