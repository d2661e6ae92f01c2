#pragma once

#include <string_view>
#include <vector>

#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

// "có mặt", not "Láng Hạ"
[[nodiscard]] bool begins_small(std::string_view text);

// What stands before the number of a house or a flat: "nhà số", "căn hộ"
[[nodiscard]] bool names_house(std::string_view unit);

// Addresses that need no label: their parts, from the house up to the province, tell what they are.
// "K12/3 Núi Thành - P. Láng Hạ - Đà Nẵng", "ap Xuan Dong, xa Xuan Truong"
// `fewest_names`: of places with neither a number nor a kind, before the province.
[[nodiscard]] std::vector<TextRange> find_homes(std::string_view text, TextRange range, int fewest_names = 2);

// An address within a sentence: "... thường trú tại 12 Lý Thường Kiệt, Hà Nội, được bổ nhiệm ..."
[[nodiscard]] std::size_t find_address_end(std::string_view text, TextRange range);

[[nodiscard]] bool is_province(std::string_view text);

// "12 Lý Thường Kiệt, Hà Nội": nothing of it follows.
[[nodiscard]] bool ends_in_province(std::string_view text);

// "12 Lý Thường Kiệt, Hà", which ends in a province only at `end`
[[nodiscard]] bool reaches_province(std::string_view text, TextRange home, std::size_t end);

[[nodiscard]] bool looks_like_address(std::string_view text);

// Whether at least half of the words are names or numbers.
[[nodiscard]] bool is_made_of_names(std::string_view text);

// Whether a name, a number or a place stands in it.
[[nodiscard]] bool names_something(std::string_view text);

// An address in a form, or between brackets: "(địa chỉ: 12 Lý Thường Kiệt, Hà Nội); hoặc ..."
[[nodiscard]] std::size_t find_field_address_end(std::string_view text, TextRange range);

}  // namespace lumora::pdf_ops
