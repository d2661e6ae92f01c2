#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "automation/presets/preset_file.h"
#include "automation/runner/batch.h"
#include "gui/state/editor_services.h"
#include "gui/state/followed_task.h"

namespace lumora::gui {

// The same steps for many files: which files, which steps, where the results go, and how far a run is. It
// outlives the dialog that shows it, and a run goes on without that dialog.
class BatchSession {
  public:
    BatchSession(EditorServices& services, const std::filesystem::path& output_folder,
                 std::filesystem::path presets_file = automation::presets_path());

    std::function<void()> on_changed = [] {};  // another preset, or a run has begun or ended

    // What the user sets. Everything may be changed while a run goes on: it has a copy.
    struct Settings {
        std::vector<std::filesystem::path> inputs;
        std::string filter = "*";
        std::string output_folder;
        std::string output_name = "{name}_sach.pdf";  // "{name}": that of the input
        std::string preset_name;                      // to save the steps under
        bool redact = false, beautify = true, remove_blank_pages = true, balance_a4 = true, compress = false;
        automation::CompressPdf compression;
    };
    Settings settings;

    [[nodiscard]] const std::vector<automation::AutomationPreset>& presets() const { return presets_; }
    [[nodiscard]] Result<> check_presets() const { return automation::check_preset_store(presets_file_); }
    // Null: the settings are a new preset.
    [[nodiscard]] const automation::AutomationPreset* selected_preset() const;
    // Other steps are set now than the chosen preset has.
    [[nodiscard]] bool is_preset_changed() const { return selected_preset() && steps() != preset_steps_; }
    void select_preset(std::size_t index);
    void begin_new_preset();
    Result<> save_batch_preset();
    bool delete_custom_preset();

    // What a run does now. Steps of the chosen preset that have no switch are done as well.
    [[nodiscard]] std::vector<automation::AutomationStep> steps() const;
    [[nodiscard]] const std::vector<automation::AutomationStep>& other_steps() const { return other_steps_; }
    // Such a preset must be saved anew before it runs.
    [[nodiscard]] bool has_outdated_step() const;

    std::size_t add_batch_inputs(const std::vector<std::filesystem::path>& paths);  // gives how many are new
    [[nodiscard]] std::vector<std::filesystem::path> batch_input_files() const;     // that pass the filter

    // Gives why there is nothing to run; empty when a run has begun.
    std::string start_batch_run();
    void stop_batch_run();
    [[nodiscard]] automation::BatchRunStatus status() const { return *status_->lock(); }
    [[nodiscard]] bool running() const { return status_->lock()->running; }
    [[nodiscard]] bool is_stopping() const { return stops_; }

  private:
    void report_end();

    EditorServices& services_;
    std::filesystem::path presets_file_;
    std::vector<automation::AutomationPreset> presets_;
    std::size_t selected_ = 0;
    bool is_new_ = false;
    bool stops_ = false;
    std::vector<automation::AutomationStep> other_steps_;
    std::vector<automation::AutomationStep> preset_steps_;  // as steps() gave them when it was chosen
    std::shared_ptr<Guarded<automation::BatchRunStatus>> status_ =
        std::make_shared<Guarded<automation::BatchRunStatus>>();
    FollowedTask end_{services_.tool_tasks};  // waits for it
};

}  // namespace lumora::gui
