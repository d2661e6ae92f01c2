#pragma once

#include <filesystem>
#include <vector>

#include "base/result.h"

// The history of opened files: absolute paths, newest first, at most 12, kept in
// recent-files.json in the folder of all projects.
namespace lumora {

// A missing file is an empty list. Entries that are no absolute paths are dropped.
[[nodiscard]] Result<std::vector<std::filesystem::path>> load_recent_files(const std::filesystem::path& root);

// Puts `path` first, also while another program does the same, and gives the new list. A
// damaged file starts anew.
[[nodiscard]] Result<std::vector<std::filesystem::path>> update_recent_files(
    const std::filesystem::path& root, const std::filesystem::path& path);

void push_recent_file(std::vector<std::filesystem::path>& list, const std::filesystem::path& path);

}  // namespace lumora
