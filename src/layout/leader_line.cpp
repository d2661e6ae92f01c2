#include "layout/leader_line.h"

#include <algorithm>

#include "base/text.h"

namespace lumora::layout {
namespace {

constexpr std::string_view ellipsis = "…";

struct LeaderRun {
    std::size_t start = 0;
    std::size_t end = 0;  // behind the last sign
    char sign = '.';
};

// The only run of dots or underscores; none when there are several.
std::optional<LeaderRun> find_single_leader(std::string_view text) {
    std::optional<LeaderRun> found;
    for (std::size_t i = 0; i < text.size();) {
        const char sign = text[i];
        if (sign != '.' && sign != '_') {
            ++i;
            continue;
        }
        LeaderRun run{i, i, sign};
        std::size_t count = 0;
        for (; i < text.size() && (text[i] == sign || text[i] == ' '); ++i) {
            if (text[i] == ' ') continue;
            ++count;
            run.end = i + 1;
        }
        if (count < (sign == '.' ? 5u : 3u)) continue;
        if (found) return std::nullopt;
        found = run;
    }
    return found;
}

bool is_page_reference(std::string_view text) {
    const auto is_roman = [](char c) { return std::string_view("cilvxCILVX").contains(c); };
    return text.empty() || (text.size() <= 8 && std::ranges::all_of(text, is_ascii_digit)) ||
           (text.size() <= 6 && std::ranges::all_of(text, is_roman));
}

}  // namespace

std::optional<TocEntry> parse_leader_entry(std::string_view text, std::uint64_t content_width_twips) {
    text = trim(text);
    if (text.size() < 6) return std::nullopt;
    std::string dotted;
    if (text.contains(ellipsis)) {
        for (std::size_t at; (at = text.find(ellipsis)) != std::string_view::npos;
             text.remove_prefix(at + ellipsis.size()))
            dotted.append(text.substr(0, at)).append("...");
        text = dotted.append(text);
    }
    const auto leader = find_single_leader(text);
    if (!leader || leader->sign != '.') return std::nullopt;
    const std::string_view title = trim(text.substr(0, leader->start));
    const std::string_view page = trim(text.substr(leader->end));
    if (title.empty() || !is_page_reference(page)) return std::nullopt;
    constexpr std::uint64_t min_tab_stop = 2000;
    return TocEntry{std::string(title), std::string(page), std::max(content_width_twips, min_tab_stop)};
}

}  // namespace lumora::layout
