#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "gui/state/background_tasks.h"
#include "updater/download.h"

namespace lumora::gui {

enum class UpdaterState : std::uint8_t {
    Idle,
    Checking,
    Downloading,
    Ready,       // to be installed when the user says so
    Installing,  // as far as it goes while the editor is open
    Installed,   // takes effect with the next start
    UpToDate,
    Failed
};

// Looks for a new version of the program once, in the background, and never troubles the user with what
// goes wrong: that stands in the log alone.
class Updates {
  public:
    // The program that is to be kept up to date lies in `program_folder`.
    Updates(CommandContext& context, std::filesystem::path program_folder);
    ~Updates();  // does not wait

    std::function<void()> on_changed = [] {};

    // Asks nobody when no update service is set up, or the program can't be replaced.
    void start();

    // Call it every 250 ms or so as long as it gives true.
    bool poll();

    // Only in the state Ready. `then` gets what came of it; after a failure the update is still ready.
    void install(std::function<void(const Result<>&)> then);

    [[nodiscard]] UpdaterState state() const { return state_; }
    [[nodiscard]] const std::string& version() const { return version_; }
    [[nodiscard]] int percent() const;                                           // of the download
    [[nodiscard]] const updater::ReadyUpdate& ready() const { return *ready_; }  // from Ready to Installed

  private:
    void set_state(UpdaterState state);
    void fail_quietly(const Error& error);
    void download(updater::OfferedRelease offered);

    std::filesystem::path program_folder_;
    UpdaterState state_ = UpdaterState::Idle;
    std::string version_;
    std::uint64_t total_ = 0;
    std::optional<updater::ReadyUpdate> ready_;
    std::shared_ptr<updater::DownloadProgress> progress_ = std::make_shared<updater::DownloadProgress>();
    BackgroundTasks tasks_;
};

}  // namespace lumora::gui
