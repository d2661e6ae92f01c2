#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace lumora::layout {

enum class TabLeader : std::uint8_t { Dots = 1 };

// An entry of a table of contents: "Chương 1 ........ 5".
struct TocEntry {
    std::string title;
    std::string page;            // a number, Roman numerals, or empty
    std::uint64_t tab_stop = 0;  // twips
    TabLeader leader = TabLeader::Dots;
    bool operator==(const TocEntry&) const = default;
};

// None for text without a row of dots, and for forms: several rows of dots, or underscores.
[[nodiscard]] std::optional<TocEntry> parse_leader_entry(std::string_view text,
                                                         std::uint64_t content_width_twips);

}  // namespace lumora::layout
