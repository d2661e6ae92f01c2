#pragma once

#include <span>
#include <string>

namespace lumora::wording {

// What stands above and below a signature, whole lines as they are written: "KẾ TOÁN TRƯỞNG",
// "(Ký, ghi rõ họ tên)". No names of persons.
[[nodiscard]] std::span<const std::string> signing_lines();

}  // namespace lumora::wording
