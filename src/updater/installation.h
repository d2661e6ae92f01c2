#pragma once

#include <filesystem>
#include <optional>

#include "updater/download.h"

namespace lumora::updater {

// How the program came to where it is, which decides how a new one gets there.
enum class Installation {
    None,        // a build, or a place that this user can't write to: never updated
    UserFolder,  // PREFIX/lib/lumora-ocr, which is this user's own
    Package,     // /usr/lib/lumora-ocr, which belongs to the system's package manager
};
[[nodiscard]] Installation find_installation(const std::filesystem::path& program_folder);

// Brings the new program as far as it gets without disturbing the running one, which stays usable
// whatever fails. In a user's folder it is unpacked beside the old one; a package goes to the system's
// installer, after the user has proved to be an administrator. Takes seconds, or as long as the user.
[[nodiscard]] Result<> install_update(const ReadyUpdate& update, const std::filesystem::path& program_folder);

// Puts what was unpacked in the program's place, in one step, and starts the new editor. When that fails
// within ten seconds the old program is put back. Nothing may run but what can bear another folder name.
[[nodiscard]] Result<> replace_program(const std::filesystem::path& program_folder);

// Takes the place of this process, which has saved everything, and starts the new editor; for a user's
// folder by way of replace_program(). Should that fail, the old editor comes back with
// `update_failed_argument`. Returns only when nothing can be started.
void start_updated_program();
inline constexpr const char* update_failed_argument = "--update-failed";

// Does what a process that this folder has started is there for, and gives its exit status. Nothing in
// any other process. Call it early in main.
[[nodiscard]] std::optional<int> serve_as_updater(int argc, char** argv);

}  // namespace lumora::updater
