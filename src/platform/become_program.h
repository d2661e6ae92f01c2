#pragma once

#include <string>
#include <vector>

#include "base/result.h"

namespace lumora {

// Lets another program from this one's folder take the place of this process. Returns only when that fails.
[[nodiscard]] Error become_program(const std::string& name, std::vector<std::string> arguments);

}  // namespace lumora
