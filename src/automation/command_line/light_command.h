#pragma once

#include <optional>
#include <span>
#include <string>

namespace lumora::cli {

// Does at once what needs little of the program, such as joining PDFs, and gives the exit status. None:
// nothing was done, and the whole program is needed. `arguments` are those behind the program's name.
[[nodiscard]] std::optional<int> run_light_command(std::span<const std::string> arguments);

}  // namespace lumora::cli
