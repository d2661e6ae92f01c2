#include "base/natural_order.h"

#include <algorithm>

#include "base/text.h"

namespace lumora {
namespace {

std::string_view take_digits(std::string_view text, std::size_t& position) {
    const std::size_t first = position;
    while (position < text.size() && is_ascii_digit(static_cast<unsigned char>(text[position]))) ++position;
    return text.substr(first, position - first);
}

std::strong_ordering compare_numbers(std::string_view a, std::string_view b) {
    const auto value = [](std::string_view digits) {
        return digits.substr(std::min(digits.find_first_not_of('0'), digits.size()));
    };
    if (const auto order = value(a).size() <=> value(b).size(); order != 0) return order;
    if (const auto order = value(a) <=> value(b); order != 0) return order;
    return a.size() <=> b.size();
}

std::u32string lower(char32_t c) {
    return to_utf32(to_lower(to_utf8({&c, 1})));
}

}  // namespace

std::strong_ordering compare_names_naturally(std::string_view a, std::string_view b) {
    std::size_t i = 0, j = 0;
    auto by_case = std::strong_ordering::equal;
    while (i < a.size() && j < b.size()) {
        const bool numbers = is_ascii_digit(static_cast<unsigned char>(a[i])) &&
                             is_ascii_digit(static_cast<unsigned char>(b[j]));
        if (numbers) {
            if (const auto order = compare_numbers(take_digits(a, i), take_digits(b, j)); order != 0)
                return order;
            continue;
        }
        const char32_t x = next_character(a, i), y = next_character(b, j);
        if (x == y) continue;
        if (const auto order = lower(x) <=> lower(y); order != 0) return order;
        if (by_case == 0) by_case = x <=> y;
    }
    const auto order = (a.size() - i) <=> (b.size() - j);
    return order != 0 ? order : by_case;
}

std::strong_ordering compare_paths_naturally(const std::filesystem::path& a, const std::filesystem::path& b) {
    const auto order = compare_names_naturally(a.filename().native(), b.filename().native());
    return order != 0 ? order : a.compare(b) <=> 0;
}

}  // namespace lumora
