#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace lumora::wording {

// How a word processor numbers a list item.
enum class ListKind : std::uint8_t { Bullet, Decimal, LowerLetter, UpperRoman, None = 255 };

struct ListMarker {
    std::string_view marker;  // "-", "•", "1.", "1.2.", "a)" as written
    std::string_view rest;    // trimmed, never empty
    bool operator==(const ListMarker&) const = default;
};

// Cuts the marker off a list item. Letters need a bracket: "a." and "I." open no item.
[[nodiscard]] std::optional<ListMarker> split_list_marker(std::string_view text);

struct ListNumbering {
    ListKind kind = ListKind::Bullet;
    std::uint64_t level = 0;
    bool operator==(const ListNumbering&) const = default;
};

// `indent` in twips: a wide one puts bullets and plain numbers one level down.
[[nodiscard]] ListNumbering list_marker_level(std::string_view marker, std::uint64_t indent);

// The parts of "1.2.3.", at most nine; none unless it ends in a full stop.
[[nodiscard]] std::optional<std::vector<std::uint64_t>> parse_dotted_heading_number(std::string_view text);

}  // namespace lumora::wording
