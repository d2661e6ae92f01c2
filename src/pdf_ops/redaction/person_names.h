#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

// The name of a person that begins at `start`: two to six words with capitals, at most up to `end`.
// Empty when none stands there.
[[nodiscard]] TextRange read_persons_name(std::string_view text, std::size_t start, std::size_t end);

// Full names that begin with a family name, wherever they stand: "... giao cho Lê Thị Bình làm ..."
[[nodiscard]] std::vector<TextRange> find_persons(std::string_view text);

// Whether a name is that of a street, a school or a firm.
[[nodiscard]] bool names_place(std::string_view text, TextRange name);

// Whether the text is such a name with a family name, and nothing else.
[[nodiscard]] bool is_persons_name(std::string_view text);

// Whether a name begins with a family name, as those of streets, places and firms rarely do.
[[nodiscard]] bool has_family_name(std::string_view name);

}  // namespace lumora::pdf_ops
