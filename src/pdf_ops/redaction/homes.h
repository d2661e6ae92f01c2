#pragma once

#include <string_view>
#include <vector>

#include "pdf_ops/redaction/personal_patterns.h"

namespace lumora::pdf_ops {

// Addresses that need no label: their parts, from the house up to the province, tell what they are.
// "K12/3 Núi Thành - P. Láng Hạ - Đà Nẵng", "ap Xuan Dong, xa Xuan Truong"
// `fewest_names`: of places with neither a number nor a kind, before the province.
[[nodiscard]] std::vector<TextRange> find_homes(std::string_view text, TextRange range, int fewest_names = 2);

// An address within a sentence: "... thường trú tại 12 Lý Thường Kiệt, Hà Nội, được bổ nhiệm ..."
[[nodiscard]] std::size_t find_address_end(std::string_view text, TextRange range);

// "Kim Động, Hưng Yên": nothing but places up to their province.
[[nodiscard]] bool names_towns(std::string_view text);

}  // namespace lumora::pdf_ops
