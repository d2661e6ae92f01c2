#include "postprocess/line_cues.h"

#include <charconv>
#include <string>

#include "base/text.h"

namespace lumora {

std::optional<WordStyle> parse_word_style_flag(std::string_view flag) {
    const std::size_t first = flag.find(':');
    if (first == std::string_view::npos) return std::nullopt;
    const std::size_t second = flag.find(':', first + 1);
    if (second == std::string_view::npos) return std::nullopt;

    WordStyle word{flag.substr(second + 1), 0, flag.substr(0, first)};
    if (word.style != "word-bold" && word.style != "word-italic") return std::nullopt;
    std::string_view index = flag.substr(first + 1, second - first - 1);
    if (index.starts_with('+')) index.remove_prefix(1);
    const char* end = index.data() + index.size();
    const auto [stop, error] = std::from_chars(index.data(), end, word.word_idx);
    if (error != std::errc() || stop != end) return std::nullopt;
    return word;
}

}  // namespace lumora
