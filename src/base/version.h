#pragma once

#include <string_view>

namespace lumora {

inline constexpr std::string_view program_version = "0.3.5";

}  // namespace lumora
