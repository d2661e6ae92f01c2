#pragma once

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "automation/presets/preset.h"
#include "automation/presets/preset_run.h"
#include "base/guarded.h"
#include "base/result.h"
#include "jobs/command_context.h"

// One preset over many files, several at a time.
namespace lumora::automation {

struct BatchEvents {
    std::function<void(const std::filesystem::path&)> started;
    std::function<void(const PresetFileOutcome&)> finished;
};

// Gives one outcome for each file, in the order of the files; those that `cancel` left out say so.
// Between 1 and 8 files are worked on at once. The events come from any thread, one at a time.
std::vector<PresetFileOutcome> run_preset_batch(CommandContext& context, const AutomationPreset& preset,
                                                std::span<const std::filesystem::path> files,
                                                const PresetRunOptions& options, std::size_t workers,
                                                const std::atomic<bool>& cancel,
                                                const BatchEvents& events = {});

// What a window shows of a run.
struct BatchRunStatus {
    std::string job_id;
    std::string current_file;                // name of the one begun last
    std::string step;                        // at which its pages are
    std::size_t pages_done = 0, pages = 0;   // in this step
    std::vector<PresetFileOutcome> results;  // in the order in which they ended
    std::size_t total = 0;
    bool running = false;
    bool cancelled = false;
};

// Starts a run in the background and gives the id of its job, by which it is cancelled. A file that
// fails is no failure of the job.
[[nodiscard]] Result<std::string> start_batch_automation(CommandContext& context, AutomationPreset preset,
                                                         std::vector<std::filesystem::path> files,
                                                         PresetRunOptions options, std::size_t workers,
                                                         std::shared_ptr<Guarded<BatchRunStatus>> status);

}  // namespace lumora::automation
