#pragma once

#include "automation/command_line/command_line.h"
#include "base/result.h"

namespace lumora::cli {

// Works on the scans that arrive in a folder until it is stopped; with --once on those that lie there.
[[nodiscard]] Result<> run_watch(const Watch& command);

}  // namespace lumora::cli
