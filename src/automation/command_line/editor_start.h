#pragma once

#include "automation/command_line/command_line.h"
#include "base/result.h"

// The editor is a program of its own because the libraries for windows would slow every other command down.
// These take the place of this process, and return only when that fails.
namespace lumora::cli {

// Which hands the files on when another editor is open already.
[[nodiscard]] Result<> start_editor(const Cli& cli, const Gui& command);

// That program has the icon, and runs this one again without `--tray`.
[[nodiscard]] Result<> watch_with_tray(const Watch& command);

}  // namespace lumora::cli
