#pragma once

#include <cstdint>
#include <span>

#include "store/records.h"

namespace lumora {

// Leaves a line only these of its words, in this order, with the count that goes with them. Its text
// stays.
void keep_words(Line& line, std::span<const std::uint64_t> word_indices);

}  // namespace lumora
