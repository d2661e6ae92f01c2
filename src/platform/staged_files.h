#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include "base/result.h"
#include "platform/temporary_folder.h"

namespace lumora {

struct FileMove {
    std::filesystem::path from;
    std::filesystem::path to;
};

// Moves all files or none. Replaces no file but those for which `may_replace` is true; the new one then gets
// the permissions of the old. The error reads "Không thể lưu file {path}".
[[nodiscard]] Result<> move_together(
    const std::vector<FileMove>& moves,
    const std::function<bool(const std::filesystem::path&)>& may_replace = {});

// Files that appear in a folder together or not at all. They are written to a hidden folder in it,
// which goes with the object.
class StagedFiles {
  public:
    // Makes `folder` when it is missing.
    [[nodiscard]] static Result<StagedFiles> create(const std::filesystem::path& folder,
                                                    const std::string& prefix);

    // Where to write the file that will be called `name`.
    [[nodiscard]] std::filesystem::path add(const std::string& name);

    // Moves them all to their names, as move_together() does. Never replaces a file.
    [[nodiscard]] Result<> publish();

  private:
    StagedFiles(std::filesystem::path folder, TemporaryFolder staging)
        : folder_(std::move(folder)), staging_(std::move(staging)) {}

    std::filesystem::path folder_;
    TemporaryFolder staging_;
    std::vector<std::string> names_;
};

}  // namespace lumora
