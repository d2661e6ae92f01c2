#pragma once

#include <cstddef>
#include <string_view>

#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

[[nodiscard]] bool is_province(std::string_view text);

// "12 Lý Thường Kiệt, Hà Nội": nothing of it follows.
[[nodiscard]] bool ends_in_province(std::string_view text);

[[nodiscard]] bool looks_like_address(std::string_view text);

// Whether at least half of the words are names or numbers.
[[nodiscard]] bool is_made_of_names(std::string_view text);

// Whether a name, a number or a place stands in it.
[[nodiscard]] bool names_something(std::string_view text);

// "Ủy ban nhân dân xã Láng Hạ, ..."
[[nodiscard]] bool names_office(std::string_view text);

// An address in a form, or between brackets: "(địa chỉ: 12 Lý Thường Kiệt, Hà Nội); hoặc ..."
[[nodiscard]] std::size_t find_field_address_end(std::string_view text, TextRange range);

}  // namespace lumora::pdf_ops
