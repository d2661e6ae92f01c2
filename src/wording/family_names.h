#pragma once

#include <optional>
#include <string_view>

namespace lumora::wording {

// The family name that has these letters, whatever their marks: "Đố" and "do" give "Đỗ".
[[nodiscard]] std::optional<std::string_view> find_family_name(std::string_view word);

// Whether people have this family name, also a rare one or that of a minority, in any case: "Trương",
// but not "Trường". `lacks_marks`: of a text such as "TRUONG VAN AN".
[[nodiscard]] bool is_family_name(std::string_view word, bool lacks_marks = false);

// Whether people are called so behind their family name: "Thị", "Hùng", but not "Phòng".
[[nodiscard]] bool is_given_name(std::string_view word, bool lacks_marks = false);

}  // namespace lumora::wording
