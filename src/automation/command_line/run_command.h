#pragma once

#include <functional>

#include "base/result.h"

namespace lumora::cli {

// Runs a command, tells the user when it fails, and gives the exit status.
[[nodiscard]] int run_command(const std::function<Result<>()>& command);

// Ctrl+C ends the writing, and nothing is left behind.
[[nodiscard]] Result<> check_interrupt();

}  // namespace lumora::cli
