#pragma once

#include <algorithm>
#include <initializer_list>
#include <string_view>

namespace lumora {

using Phrases = std::initializer_list<std::string_view>;

[[nodiscard]] inline bool contains_any(std::string_view text, Phrases phrases) {
    return std::ranges::any_of(phrases, [&](std::string_view phrase) { return text.contains(phrase); });
}

[[nodiscard]] inline bool starts_with_any(std::string_view text, Phrases phrases) {
    return std::ranges::any_of(phrases, [&](std::string_view phrase) { return text.starts_with(phrase); });
}

[[nodiscard]] inline bool ends_with_any(std::string_view text, Phrases phrases) {
    return std::ranges::any_of(phrases, [&](std::string_view phrase) { return text.ends_with(phrase); });
}

}  // namespace lumora
