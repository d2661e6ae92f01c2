#pragma once

#include <filesystem>

#include "base/result.h"
#include "platform/files.h"

// A lock that many programs hold together, or one alone. It lies on a file, which is made if need be, and
// ends with the program at the latest. Network drives may know no locks: then nobody gets one.
namespace lumora {

// Waits up to half a second for one who holds it alone.
[[nodiscard]] Result<File> hold_together(const std::filesystem::path& path);

// At once, or not at all.
[[nodiscard]] Result<File> hold_alone(const std::filesystem::path& path);

}  // namespace lumora
