#pragma once

#include <span>
#include <string_view>

namespace lumora::wording {

// Whole lines that stand around a signature, also in capitals: "Kế toán trưởng", "(Ký, ghi rõ họ tên)".
// Those under some eight letters would be taken for others.
[[nodiscard]] std::span<const std::string_view> signing_lines();

}  // namespace lumora::wording
