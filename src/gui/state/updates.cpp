#include "gui/state/updates.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/version.h"
#include "updater/installation.h"

namespace lumora::gui {

Updates::Updates(CommandContext& context, std::filesystem::path program_folder)
    : program_folder_(std::move(program_folder)), tasks_(context) {}

Updates::~Updates() {
    progress_->cancel = true;
}

void Updates::set_state(UpdaterState state) {
    state_ = state;
    on_changed();
}

void Updates::fail_quietly(const Error& error) {
    log(LogLevel::Debug, "lumora_ocr::updater", "Kiểm tra cập nhật nền: " + error.with_causes());
    set_state(UpdaterState::Failed);
}

void Updates::start() {
    const auto settings = updater::load_update_settings(program_folder_);
    if (!settings) return fail_quietly(settings.error());
    if (!*settings || updater::find_installation(program_folder_) == updater::Installation::None)
        return set_state(UpdaterState::UpToDate);
    const auto started = tasks_.start([this, settings = **settings, progress = progress_] {
        auto offered = updater::fetch_latest_release(settings, program_version, &progress->cancel);
        return [this, offered = std::move(offered)] {
            if (!offered) return fail_quietly(offered.error());
            if (!*offered) return set_state(UpdaterState::UpToDate);
            download(**offered);
        };
    });
    started ? set_state(UpdaterState::Checking) : fail_quietly(started.error());
}

void Updates::download(updater::OfferedRelease offered) {
    version_ = offered.release.version;
    total_ = offered.release.archive_size_bytes;
    const auto started = tasks_.start([this, offered = std::move(offered), progress = progress_] {
        auto ready = updater::download_and_verify_update(offered, updater::update_staging_dir(), *progress);
        return [this, ready = std::move(ready)] {
            if (!ready) return fail_quietly(ready.error());
            ready_ = *ready;
            set_state(UpdaterState::Ready);
        };
    });
    started ? set_state(UpdaterState::Downloading) : fail_quietly(started.error());
}

void Updates::install(std::function<void(const Result<>&)> then) {
    const auto started = tasks_.start([this, then, update = *ready_, folder = program_folder_] {
        auto installed = updater::install_update(update, folder);
        return [this, then, installed = std::move(installed)] {
            set_state(installed ? UpdaterState::Installed : UpdaterState::Ready);
            then(installed);
        };
    });
    started ? set_state(UpdaterState::Installing) : then(started);
}

bool Updates::poll() {
    tasks_.take_results();
    if (state_ == UpdaterState::Downloading) on_changed();
    return tasks_.running() > 0;
}

int Updates::percent() const {
    if (total_ == 0) return 0;
    const std::uint64_t received = std::min(progress_->received.load(), total_);
    return static_cast<int>((received * 100 + total_ / 2) / total_);
}

}  // namespace lumora::gui
