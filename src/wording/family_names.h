#pragma once

#include <optional>
#include <string_view>

namespace lumora::wording {

// The family name that has these letters, whatever their marks: "Đố" and "do" give "Đỗ".
[[nodiscard]] std::optional<std::string_view> find_family_name(std::string_view word);

}  // namespace lumora::wording
