#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

#include "base/result.h"

namespace lumora {

// Whether the bytes must be on the disk before the new file takes the old one's name.
enum class Durability { Cached, Synced };

// Writes a whole file or nothing: readers see the old content or the new, also after a
// crash or a full disk. A new file named ".tmp-lumora-" and six random characters in the target's
// folder takes the target's name at the end; an existing target keeps its permissions. Such files
// that a killed program left there are removed once they are an hour old.
// Errors read "Không thể lưu {path}" with the cause beneath.
[[nodiscard]] Result<> write_file_atomic(const std::filesystem::path& path, std::string_view content,
                                         Durability durability = Durability::Synced);

// What a caller says instead of "Không thể lưu {path}".
struct SaveMessages {
    std::string cannot_create;
    std::string cannot_replace;
};

// The same for a writer that wants a path of its own: `write` fills the temporary file.
// The error that it returns comes back unchanged.
[[nodiscard]] Result<> write_file_atomic(const std::filesystem::path& path,
                                         const std::function<Result<>(const std::filesystem::path&)>& write,
                                         Durability durability = Durability::Synced,
                                         const SaveMessages* messages = nullptr);

}  // namespace lumora
