#include "postprocess/word_selection.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "store/line_flags.h"

namespace lumora {
namespace {

constexpr std::string_view numbered[] = {flag::word_span_prefix, flag::word_score_prefix,
                                         flag::word_bold_prefix, flag::word_italic_prefix};

}  // namespace

std::vector<std::string> select_word_flags(std::span<const std::string> flags,
                                           std::span<const std::uint64_t> word_indices) {
    std::vector<std::string> selected;
    for (const std::string& text : flags) {
        if (text.starts_with(flag::word_count_prefix)) {
            selected.push_back(fmt::format("{}{}", flag::word_count_prefix, word_indices.size()));
            continue;
        }
        const auto prefix = std::ranges::find_if(numbered, [&](auto p) { return text.starts_with(p); });
        const std::size_t start = prefix == std::end(numbered) ? 0 : prefix->size();
        const std::size_t end = start == 0 ? text.npos : text.find(':', start);
        const auto index = end == text.npos
                               ? std::nullopt
                               : parse_unsigned(std::string_view(text).substr(start, end - start));
        if (!index) {
            selected.push_back(text);
            continue;
        }
        const auto place = std::ranges::find(word_indices, *index);
        if (place != word_indices.end())
            selected.push_back(
                fmt::format("{}{}{}", *prefix, place - word_indices.begin(), text.substr(end)));
    }
    return selected;
}

}  // namespace lumora
