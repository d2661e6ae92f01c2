#pragma once

#include <filesystem>

#include "base/result.h"

namespace lumora::cli {

// The input without links; fails when there is no such file.
[[nodiscard]] Result<std::filesystem::path> resolve_input(const std::filesystem::path& input);

// Refuses a result in the place of what it is made from.
[[nodiscard]] Result<> check_apart(const std::filesystem::path& out, const std::filesystem::path& input);

// With all folders above it. An empty path names the current folder.
[[nodiscard]] Result<> create_folder(const std::filesystem::path& folder);

}  // namespace lumora::cli
