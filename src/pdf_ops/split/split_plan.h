#pragma once

#include <cstddef>
#include <set>
#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"

// Where a document is cut. Pages count from 0; every range ends before its `end`.
namespace lumora::pdf_ops {

struct PageRange {
    std::size_t start = 0;
    std::size_t end = 0;
    bool operator==(const PageRange&) const = default;
};

// The parts between separators, which stand in order. A separator is a run of blank pages, or
// {p, p} for a cut before page p. Kept separator pages end the part before them.
[[nodiscard]] Result<std::vector<PageRange>> validate_split_points(std::size_t page_count,
                                                                   std::span<const PageRange> separators,
                                                                   bool keep_separator_pages);

// Runs of at least `least` blank pages with other pages on both sides.
[[nodiscard]] std::vector<PageRange> find_blank_separator_runs(const std::vector<bool>& blank,
                                                               std::size_t least);

// The parts that blank pages leave. Without `drop_separator_pages` each blank page starts a part.
[[nodiscard]] std::vector<PageRange> split_at_blank_pages(const std::vector<bool>& blank,
                                                          bool drop_separator_pages);

// "1-3, 5": pages as people count them.
[[nodiscard]] Result<std::set<std::size_t>> parse_split_page_ranges(std::string_view text,
                                                                    std::size_t page_count);

}  // namespace lumora::pdf_ops
