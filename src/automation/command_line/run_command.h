#pragma once

#include <functional>

#include "base/result.h"

namespace lumora::cli {

// Runs a command, tells the user when it fails, and gives the exit status.
[[nodiscard]] int run_command(const std::function<Result<>()>& command);

// Fails once the user pressed Ctrl+C. Call it before anything is written that must not be left behind, and
// now and then afterwards: until the first call Ctrl+C ends the program at once.
[[nodiscard]] Result<> check_interrupt();

}  // namespace lumora::cli
