#pragma once

#include <filesystem>
#include <string>
#include <utility>

#include "base/result.h"

namespace lumora {

// A new folder that only its user can enter. It goes with the object, and all that is in it.
class TemporaryFolder {
  public:
    // Named `prefix` and six random characters.
    [[nodiscard]] static Result<TemporaryFolder> create(const std::filesystem::path& parent,
                                                        const std::string& prefix);

    TemporaryFolder(TemporaryFolder&& other) noexcept : path_(std::exchange(other.path_, {})) {}
    TemporaryFolder& operator=(TemporaryFolder&& other) noexcept {
        std::swap(path_, other.path_);
        return *this;
    }
    ~TemporaryFolder();

    [[nodiscard]] const std::filesystem::path& path() const { return path_; }

  private:
    explicit TemporaryFolder(std::filesystem::path path) : path_(std::move(path)) {}

    std::filesystem::path path_;
};

}  // namespace lumora
