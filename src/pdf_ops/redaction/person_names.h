#pragma once

#include <cstddef>
#include <string_view>

#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

// The name of a person that begins at `start`: two to six words with capitals, at most up to `end`.
// Empty when none stands there.
[[nodiscard]] TextRange read_persons_name(std::string_view text, std::size_t start, std::size_t end);

// Whether the text is such a name with a family name, and nothing else.
[[nodiscard]] bool is_persons_name(std::string_view text);

// Whether a name begins with a family name, as those of streets, places and firms rarely do.
[[nodiscard]] bool has_family_name(std::string_view name);

}  // namespace lumora::pdf_ops
