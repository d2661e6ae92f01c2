#pragma once

#include <optional>
#include <string>

#include "store/records.h"

namespace lumora {

// Text whose letters all have the same width, as in programs and their output, with the blanks and indents
// that it stands with. Nothing for other text.
[[nodiscard]] std::optional<std::string> build_program_text(const Page& page);

}  // namespace lumora
