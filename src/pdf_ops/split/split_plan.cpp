#include "pdf_ops/split/split_plan.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"

namespace lumora::pdf_ops {

Result<std::vector<PageRange>> validate_split_points(std::size_t page_count,
                                                     std::span<const PageRange> separators,
                                                     bool keep_separator_pages) {
    std::vector<PageRange> parts;
    std::size_t previous = 0;
    for (const auto [start, end] : separators) {
        if (start <= previous || end < start || end >= page_count)
            return fail("Hai điểm tách quá gần nhau hoặc nằm ngoài tài liệu.");
        parts.push_back({previous, keep_separator_pages ? end : start});
        previous = end;
    }
    if (previous < page_count) parts.push_back({previous, page_count});
    return parts;
}

std::vector<PageRange> find_blank_separator_runs(const std::vector<bool>& blank, std::size_t least) {
    std::vector<PageRange> runs;
    for (std::size_t page = 0; page < blank.size(); ++page) {
        const std::size_t start = page;
        while (page < blank.size() && blank[page]) ++page;
        if (start > 0 && page < blank.size() && page > start && page - start >= least)
            runs.push_back({start, page});
    }
    return runs;
}

std::vector<PageRange> split_at_blank_pages(const std::vector<bool>& blank, bool drop_separator_pages) {
    std::vector<PageRange> parts;
    std::size_t start = 0;
    const auto close = [&](std::size_t end) {
        if (end > start) parts.push_back({start, end});
    };
    for (std::size_t page = 0; page < blank.size(); ++page) {
        if (!blank[page]) continue;
        close(page);
        start = drop_separator_pages ? page + 1 : page;
    }
    close(blank.size());
    return parts;
}

Result<std::set<std::size_t>> parse_split_page_ranges(std::string_view text, std::size_t page_count) {
    std::set<std::size_t> pages;
    for (std::size_t at = 0; at <= text.size();) {
        const std::size_t end = std::min(text.find(',', at), text.size());
        const std::string_view item = trim(text.substr(at, end - at));
        at = end + 1;
        if (item.empty()) continue;
        const std::size_t dash = item.find('-');
        const auto first = parse_unsigned(trim(item.substr(0, dash)));
        const auto last = dash == item.npos ? first : parse_unsigned(trim(item.substr(dash + 1)));
        if (!first || !last || *first < 1 || *last < *first || *last > page_count)
            return fail(fmt::format("{} không hợp lệ `{}` (tài liệu có {} trang)",
                                    dash == item.npos ? "Số trang" : "Dải trang", item, page_count));
        for (std::size_t page = *first; page <= *last; ++page) pages.insert(page - 1);
    }
    if (pages.empty()) return fail("Danh sách trang cần tách đang trống");
    return pages;
}

}  // namespace lumora::pdf_ops
