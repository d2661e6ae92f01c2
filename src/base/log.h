#pragma once

#include <string_view>

namespace lumora {

enum class LogLevel { Off, Error, Warn, Info, Debug, Trace };

// Reads the filter from LUMORA_LOG ("info" when unset; "debug", or "warn,lumora_ocr::table=debug")
// and the style from LUMORA_LOG_STYLE ("never", "always", "auto"). Without this call only
// warnings and errors are written.
void set_up_logging();

// One line on standard error. `target` names the module: "lumora_ocr::jobs".
void log(LogLevel level, std::string_view target, std::string_view message);

}  // namespace lumora
