#pragma once

#include <compare>
#include <filesystem>
#include <string_view>

namespace lumora {

// The order in which people count: page2 before page10, "Scan 9" before "scan 10". Numbers may
// have any length. Letter case only decides between letters that are otherwise the same.
[[nodiscard]] std::strong_ordering compare_names_naturally(std::string_view a, std::string_view b);

// By file name, then by the whole path: the order of every list of input files.
[[nodiscard]] std::strong_ordering compare_paths_naturally(const std::filesystem::path& a,
                                                           const std::filesystem::path& b);

}  // namespace lumora
