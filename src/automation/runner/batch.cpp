#include "automation/runner/batch.h"

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

#include "automation/runner/preset_runner.h"

namespace lumora::automation {

std::vector<PresetFileOutcome> run_preset_batch(CommandContext& context, const AutomationPreset& preset,
                                                std::span<const std::filesystem::path> files,
                                                const PresetRunOptions& options, std::size_t workers,
                                                const std::atomic<bool>& cancel, const BatchEvents& events) {
    constexpr std::size_t most_workers = 8;
    const std::vector<std::string> names = settle_base_names(files);
    std::vector<PresetFileOutcome> outcomes(files.size());
    std::atomic<std::size_t> next = 0;
    std::mutex telling;
    const auto work = [&] {
        for (std::size_t i = next++; i < files.size(); i = next++) {
            if (events.started && !cancel) {
                const std::lock_guard lock(telling);
                events.started(files[i]);
            }
            outcomes[i] = run_preset_on_file(context, preset, files[i], names[i], options, &cancel);
            if (events.finished) {
                const std::lock_guard lock(telling);
                events.finished(outcomes[i]);
            }
        }
    };
    std::vector<std::jthread> others;
    for (std::size_t i = 1; i < std::min({workers, most_workers, files.size()}); ++i)
        others.emplace_back(work);
    work();
    others.clear();
    return outcomes;
}

Result<std::string> start_batch_automation(CommandContext& context, AutomationPreset preset,
                                           std::vector<std::filesystem::path> files, PresetRunOptions options,
                                           std::size_t workers,
                                           std::shared_ptr<Guarded<BatchRunStatus>> status) {
    std::string id = "batch-auto-" + std::to_string(take_job_number());
    const CancelFlag cancel = context.jobs->create_job(id, files.size());
    *status->lock() = {.job_id = id, .total = files.size(), .running = true};
    const auto run = [&context, preset = std::move(preset), files = std::move(files),
                      options = std::move(options), workers, status, cancel, id]() mutable {
        options.progress = [&](std::string_view step, std::size_t done, std::size_t pages) {
            const auto now = status->lock();
            now->step = step;
            now->pages_done = done;
            now->pages = pages;
        };
        const BatchEvents events{[&](const std::filesystem::path& file) {
                                     const auto now = status->lock();
                                     now->current_file = file.filename().string();
                                     now->pages = 0;
                                 },
                                 [&](const PresetFileOutcome& outcome) {
                                     const auto now = status->lock();
                                     now->results.push_back(outcome);
                                     context.jobs->update_job_progress(id, now->results.size(),
                                                                       now->results.size());
                                 }};
        run_preset_batch(context, preset, files, options, workers, *cancel, events);
        const auto now = status->lock();
        now->cancelled = *cancel;
        now->running = false;
        context.jobs->finish_job(id, true);
    };
    if (auto started = context.start_thread(run); !started) {
        status->lock()->running = false;
        context.jobs->finish_job(id, false);
        return std::unexpected(std::move(started).error());
    }
    return id;
}

}  // namespace lumora::automation
