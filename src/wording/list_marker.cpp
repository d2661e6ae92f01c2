#include "wording/list_marker.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "wording/leader_line.h"

namespace lumora::wording {
namespace {

bool all_digits(std::string_view text) {
    return std::ranges::all_of(text, is_ascii_digit);
}

std::optional<ListMarker> split_at(std::string_view text, std::size_t length) {
    const std::string_view rest = trim(text.substr(length));
    if (rest.empty()) return std::nullopt;
    return ListMarker{text.substr(0, length), rest};
}

std::optional<ListMarker> split_bullet(std::string_view text) {
    for (const std::string_view bullet : {"•", "·", "▪", "▫", "✓", "➢", "–", "—", "*"})
        if (text.starts_with(bullet)) return split_at(text, bullet.size());
    const bool dash =
        text.size() > 1 && (text[0] == '-' || text[0] == '+') && (text[1] == ' ' || text[1] == '\t');
    return dash ? split_at(text, 1) : std::nullopt;
}

}  // namespace

std::optional<std::vector<std::uint64_t>> parse_dotted_heading_number(std::string_view text) {
    if (!text.ends_with('.')) return std::nullopt;
    std::vector<std::uint64_t> numbers;
    while (!text.empty()) {
        const std::size_t stop = text.find('.');
        const std::string_view part = text.substr(0, stop);
        std::int32_t number = 0;
        const auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), number);
        if (error != std::errc() || end != part.data() + part.size() || number < 1 || part.front() == '0')
            return std::nullopt;
        numbers.push_back(static_cast<std::uint64_t>(number));
        text.remove_prefix(stop + 1);
    }
    constexpr std::size_t max_parts = 9;
    if (numbers.size() > max_parts) return std::nullopt;
    return numbers;
}

std::optional<ListMarker> split_list_marker(std::string_view text) {
    text = trim(text);
    if (text.empty() || parts_texts(text)) return std::nullopt;
    if (const auto bullet = split_bullet(text)) return bullet;

    if (is_ascii_digit(static_cast<unsigned char>(text.front()))) {
        const std::size_t length = std::min(text.find_first_not_of("0123456789."), text.size());
        const std::string_view number = text.substr(0, length);
        const auto stops = std::ranges::count(number, '.');
        if (stops >= 2) {
            std::size_t next = length;
            const bool separate = length < text.size() && is_white_space(next_character(text, next));
            return separate && parse_dotted_heading_number(number) ? split_at(text, length) : std::nullopt;
        }
        if (stops == 1 && !number.ends_with('.')) return std::nullopt;  // a decimal number
    } else if (constexpr std::string_view after_d = "đ)"; text.starts_with(after_d)) {
        return split_at(text, after_d.size());
    } else if (text.size() < 3 || text[1] != ')') {
        return std::nullopt;
    }

    const std::size_t end = text.find_first_of(".)");
    if (end == std::string_view::npos || end < 1 || end > 4) return std::nullopt;
    const bool letter =
        end == 1 && ((text[0] >= 'a' && text[0] <= 'z') || (text[0] >= 'A' && text[0] <= 'Z'));
    if (!letter && !all_digits(text.substr(0, end))) return std::nullopt;
    return split_at(text, end + 1);
}

ListNumbering list_marker_level(std::string_view marker, std::uint64_t indent) {
    std::string_view core = trim(marker);
    while (core.ends_with('.') || core.ends_with(')')) core.remove_suffix(1);
    const std::uint64_t by_indent = indent >= 720 ? 1 : 0;
    if (core.empty()) return {ListKind::Bullet, by_indent};
    if (const auto numbers = parse_dotted_heading_number(marker))
        return {ListKind::Decimal, numbers->size() - 1};
    if (all_digits(core)) return {ListKind::Decimal, by_indent};
    if (core == "đ" || (core.size() == 1 && core[0] >= 'a' && core[0] <= 'z'))
        return {ListKind::LowerLetter, 1};
    if (core.find_first_not_of("CILVX") == std::string_view::npos) return {ListKind::UpperRoman, 0};
    for (const std::string_view dash : {"-", "+", "–", "—"})
        if (marker.starts_with(dash)) return {ListKind::Bullet, indent >= 600 ? 1u : 0u};
    return {ListKind::Bullet, by_indent};
}

}  // namespace lumora::wording
