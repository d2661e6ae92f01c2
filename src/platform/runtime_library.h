#pragma once

#include <filesystem>
#include <string>

#include "base/result.h"
#include "platform/files.h"

namespace lumora {

struct VerifiedFile {
    File file;  // the very file that was hashed
    std::string digest;
};

// Compares a run-time library with the digests that the build accepts for its name.
[[nodiscard]] Result<VerifiedFile> verify_runtime_file(const std::filesystem::path& path);

// Verifies the library and loads the very file that was verified. It stays loaded for the
// life of the process. Gives the handle for dlsym.
[[nodiscard]] Result<void*> load_runtime_library(const std::filesystem::path& path);

}  // namespace lumora
