#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "updater/release.h"

namespace lumora::updater {

// Who offers updates of a program.
struct UpdateSettings {
    std::string address;  // of the update service: "https://example.org"
    PublicKey key;
};

// From update.json beside the program, where only those can write who could change the program
// itself. Nothing when there is no such file: then the program must not ask anybody.
[[nodiscard]] Result<std::optional<UpdateSettings>> load_update_settings(
    const std::filesystem::path& program_folder);

// How far a download is, for other threads.
struct DownloadProgress {
    std::atomic<std::uint64_t> received = 0;  // begins anew when the server does not give parts
    std::atomic<bool> cancel = false;
};

// An answer of the update service that offers something.
struct OfferedRelease {
    RemoteRelease release;
    std::string reply;  // as it came, with the signature
};

// Asks the update service; nothing when there is no update.
[[nodiscard]] Result<std::optional<OfferedRelease>> fetch_latest_release(const UpdateSettings& settings,
                                                                         std::string_view current_version,
                                                                         const std::atomic<bool>* cancel);

// A package on the disk that was found to be what its maker signed, and the reply that says so.
struct ReadyUpdate {
    std::string version;
    std::string notes;
    bool force = false;
    std::filesystem::path archive;
    std::filesystem::path manifest;
};

// Where packages wait. Only one program of this user loads into it at a time.
[[nodiscard]] std::filesystem::path update_staging_dir();

// Downloads the package, unless it is there already. Whatever fails leaves no package behind.
[[nodiscard]] Result<ReadyUpdate> download_and_verify_update(const OfferedRelease& offered,
                                                             const std::filesystem::path& staging,
                                                             DownloadProgress& progress);

// Compares the file with the release that it should be.
[[nodiscard]] Result<> check_archive(const std::filesystem::path& archive, const RemoteRelease& release);

}  // namespace lumora::updater
