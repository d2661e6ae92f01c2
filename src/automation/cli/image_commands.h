#pragma once

#include "automation/command_line/command_line.h"
#include "base/result.h"

// Commands that take one picture and write one file.
namespace lumora::cli {

[[nodiscard]] Result<> run_deskew(const Deskew& command);
[[nodiscard]] Result<> run_destripe(const Destripe& command);
[[nodiscard]] Result<> run_table(const Table& command);

}  // namespace lumora::cli
