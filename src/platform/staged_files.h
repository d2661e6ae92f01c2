#pragma once

#include <filesystem>
#include <vector>

#include "base/result.h"
#include "platform/temporary_folder.h"

namespace lumora {

// Renames a file or folder; fails with "File exists" when the new name is taken, by whomever.
[[nodiscard]] Result<> move_without_replacing(const std::filesystem::path& from,
                                              const std::filesystem::path& to);

// Files that appear in a folder together or not at all. They are written to a hidden folder in it,
// which goes with the object.
class StagedFiles {
  public:
    // Makes `folder` when it is missing.
    [[nodiscard]] static Result<StagedFiles> create(const std::filesystem::path& folder,
                                                    const std::string& prefix);

    // Where to write the file that will be called `name`.
    [[nodiscard]] std::filesystem::path add(const std::string& name);

    // Moves them all to their names. Never replaces a file: then, or when a move fails, those
    // moved before are removed again. The error reads "Không thể lưu file {path}".
    [[nodiscard]] Result<> publish();

  private:
    StagedFiles(std::filesystem::path folder, TemporaryFolder staging)
        : folder_(std::move(folder)), staging_(std::move(staging)) {}

    std::filesystem::path folder_;
    TemporaryFolder staging_;
    std::vector<std::string> names_;
};

}  // namespace lumora
