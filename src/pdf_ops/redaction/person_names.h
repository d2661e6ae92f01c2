#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

// The names of people in a text: "... giao cho Lê Thị Bình làm ..." What the syllables are, whether they make
// up an ordinary word and what stands around them counts in points. `support` is what else speaks for names.
[[nodiscard]] std::vector<TextRange> find_persons(std::string_view text, double support = 0);

struct WeighedName {
    TextRange range;  // without "Ông" at its beginning
    double points;    // how much speaks for it, below 0: against it
};

// The whole text as a name; none: its words have no capitals.
[[nodiscard]] std::optional<WeighedName> weigh_name(std::string_view text);

// "Người nhận", "Chủ hộ"
[[nodiscard]] bool is_label_of_person(std::string_view text);

// Whether the text is such a name and nothing else.
[[nodiscard]] bool is_persons_name(std::string_view text, double support = 0);

// "Lê An", "Bế Thị Nụ": a family name is there, and another one. "Thị Nụ" may be the rest of a name.
[[nodiscard]] bool is_full_name(std::string_view name);

// What stands where a name must: two to six words with capitals from `start` on, at most up to `end`.
// Empty when none stands there.
[[nodiscard]] TextRange read_persons_name(std::string_view text, std::size_t start, std::size_t end);

// "Huệ" in "Mẹ Huệ"
[[nodiscard]] bool is_addressed(std::string_view text, TextRange name);

// Without "ThS." or "Bà" at its beginning.
[[nodiscard]] TextRange without_title(std::string_view text, TextRange name);

// Whether a name is that of a street, a school or a firm.
[[nodiscard]] bool names_place(std::string_view text, TextRange name);

}  // namespace lumora::pdf_ops
