#pragma once

#include "automation/command_line/command_line.h"
#include "automation/presets/preset.h"
#include "base/result.h"

namespace lumora::cli {

[[nodiscard]] Result<> run_pdf(const Pdf& command);

// A preset by its id or name, or out of a file of its own.
[[nodiscard]] Result<automation::AutomationPreset> resolve_cli_preset(std::string_view text);

}  // namespace lumora::cli
