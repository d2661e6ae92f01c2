#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace lumora {

// The flags of a new line that takes over some words of another: the records of these words
// with new numbers in the order of `word_indices`, the new word count, and all plain flags.
[[nodiscard]] std::vector<std::string> select_word_flags(std::span<const std::string> flags,
                                                         std::span<const std::uint64_t> word_indices);

}  // namespace lumora
