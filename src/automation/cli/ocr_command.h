#pragma once

#include "automation/command_line/command_line.h"
#include "base/result.h"

namespace lumora::cli {

// Recognises a PDF or picture and writes the result in all formats asked for. Pages and
// formats that fail are named on standard error and don't stop the others; the result is
// then an error.
[[nodiscard]] Result<> run_ocr(const Ocr& command);

}  // namespace lumora::cli
