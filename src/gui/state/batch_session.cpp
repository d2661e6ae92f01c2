#include "gui/state/batch_session.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "automation/presets/inputs.h"
#include "base/text.h"

namespace lumora::gui {

using namespace automation;

BatchSession::BatchSession(EditorServices& services, const std::filesystem::path& output_folder,
                           std::filesystem::path presets_file)
    : services_(services),
      presets_file_(std::move(presets_file)),
      presets_(load_preset_store(presets_file_)) {
    settings.output_folder = output_folder.string();
    select_preset(0);
    services.unfinished_work = [status = status_] {
        const auto now = status->lock();
        return now->running
                   ? fmt::format("Đang xử lý hàng loạt: xong {}/{} tệp.", now->results.size(), now->total)
                   : std::string();
    };
}

const AutomationPreset* BatchSession::selected_preset() const {
    return is_new_ || selected_ >= presets_.size() ? nullptr : &presets_[selected_];
}

void BatchSession::select_preset(std::size_t index) {
    if (index >= presets_.size()) return;
    const AutomationPreset& preset = presets_[index];
    const std::span<const AutomationStep> steps = preset.steps;
    selected_ = index;
    is_new_ = false;
    settings.output_name = preset.output_suffix;
    settings.preset_name = preset.is_custom ? preset.name : "";
    settings.redact = has_step<AutoRedactPatterns>(steps);
    settings.beautify = has_step<BeautifyScan>(steps);
    settings.remove_blank_pages = has_step<RemoveBlankPages>(steps);
    settings.balance_a4 = has_step<BalanceA4Frame, AutoTrimMargins, NormalizePaperA4>(steps);
    settings.compress = has_step<CompressPdf>(steps);
    settings.compression = {};
    other_steps_.clear();
    for (const AutomationStep& step : steps) {
        if (const auto* compression = std::get_if<CompressPdf>(&step)) settings.compression = *compression;
        if (!has_step<AutoRedactPatterns, BeautifyScan, RemoveBlankPages, BalanceA4Frame, AutoTrimMargins,
                      NormalizePaperA4, CompressPdf, LegacySizeSplit>({&step, 1}))
            other_steps_.push_back(step);
    }
    preset_steps_ = this->steps();
    on_changed();
}

void BatchSession::begin_new_preset() {
    is_new_ = true;
    other_steps_.clear();
    settings.preset_name.clear();
    settings.output_name = "{name}_sua.pdf";
    settings.redact = settings.beautify = settings.remove_blank_pages = settings.balance_a4 =
        settings.compress = false;
    settings.compression = {};
    on_changed();
}

std::vector<AutomationStep> BatchSession::steps() const {
    std::vector<AutomationStep> steps;
    if (settings.remove_blank_pages) steps.emplace_back(RemoveBlankPages{});
    if (settings.redact) steps.emplace_back(AutoRedactPatterns{});
    if (settings.beautify) steps.emplace_back(BeautifyScan{});
    if (settings.balance_a4) steps.emplace_back(BalanceA4Frame{});
    if (settings.compress) steps.emplace_back(settings.compression);
    steps.insert(steps.end(), other_steps_.begin(), other_steps_.end());
    return steps;
}

bool BatchSession::has_outdated_step() const {
    const AutomationPreset* preset = selected_preset();
    return preset && has_step<LegacySizeSplit>(std::span(preset->steps));
}

// Each time from the file as it is now: people write into it, too.
Result<> BatchSession::save_batch_preset() {
    std::vector<AutomationPreset> presets = load_preset_store(presets_file_);
    const std::size_t index =
        TRY(create_custom_preset(presets, settings.preset_name, steps(), settings.output_name));
    if (const auto saved = save_preset_store(presets, presets_file_); !saved)
        return fail("Không thể lưu file preset: " + saved.error().with_causes());
    presets_ = std::move(presets);
    select_preset(index);
    services_.notify(NoticeKind::Success, "Đã lưu Preset tự tạo: " + presets_[index].name);
    return {};
}

bool BatchSession::delete_custom_preset() {
    const AutomationPreset* chosen = selected_preset();
    std::vector<AutomationPreset> presets = load_preset_store(presets_file_);
    const auto place = chosen ? std::ranges::find(presets, chosen->id, &AutomationPreset::id) : presets.end();
    if (!remove_custom_preset(presets, static_cast<std::size_t>(place - presets.begin()))) return false;
    if (const auto saved = save_preset_store(presets, presets_file_); !saved) {
        services_.notify(NoticeKind::Error, "Không thể lưu file preset: " + saved.error().with_causes());
        return false;
    }
    presets_ = std::move(presets);
    select_preset(std::min(selected_, presets_.size() - 1));
    services_.notify(NoticeKind::Neutral, "Đã xóa Preset tự tạo.");
    return true;
}

std::size_t BatchSession::add_batch_inputs(const std::vector<std::filesystem::path>& paths) {
    std::vector<std::filesystem::path>& inputs = settings.inputs;
    const std::size_t before = inputs.size();
    const auto files = expand_input_paths(paths);
    inputs.insert(inputs.end(), files.begin(), files.end());
    inputs = collect_input_files(inputs, "*");  // each once, in order
    return inputs.size() - std::min(before, inputs.size());
}

std::vector<std::filesystem::path> BatchSession::batch_input_files() const {
    return collect_input_files(settings.inputs, settings.filter);
}

std::string BatchSession::start_batch_run() {
    if (running()) return {};
    if (has_outdated_step()) return "Preset cũ có bước chia theo MB. Hãy chỉnh và lưu lại Preset.";
    auto files = batch_input_files();
    if (files.empty()) return "Không có tệp nào khớp bộ lọc tên trong hàng đợi.";
    if (steps().empty()) return "Vui lòng chọn ít nhất 1 tính năng tự động trước khi chạy hàng loạt.";
    const std::string folder(trim(settings.output_folder));
    if (folder.empty()) return "Chọn thư mục lưu.";

    std::string name(trim(settings.preset_name));
    if (name.empty())
        name = selected_preset() && !is_preset_changed() ? selected_preset()->name : "Tác vụ tùy chỉnh";
    const AutomationPreset preset{.id = "batch_custom_run",
                                  .name = name,
                                  .description = {},
                                  .output_suffix = settings.output_name,
                                  .steps = steps(),
                                  .is_custom = true};
    const PresetRunOptions options{.output_dir = folder, .output_name_template = settings.output_name};
    const auto started =
        start_batch_automation(services_.context, preset, std::move(files), options, 1, status_);
    if (!started) return started.error().message;
    stops_ = false;
    services_.notify(NoticeKind::Neutral, "Đang chạy hàng loạt: " + name);
    end_.start<void>(
        [status = status_](TaskProgress& waiting) -> Result<> {
            while (!waiting.cancel && status->lock()->running)
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
            return {};
        },
        [this](const Result<>&) { report_end(); });
    on_changed();
    return {};
}

void BatchSession::stop_batch_run() {
    const BatchRunStatus now = status();
    if (!now.running) return;
    stops_ = services_.context.jobs->cancel_job(now.job_id);
    services_.notify(NoticeKind::Notice, "Đang dừng lô xử lý hàng loạt...");
}

void BatchSession::report_end() {
    const BatchRunStatus now = status();
    const auto done = std::ranges::count_if(now.results, [](const auto& file) { return !file.error; });
    if (now.cancelled)
        services_.notify(NoticeKind::Notice, fmt::format("Đã dừng. Xử lý xong {}/{} tệp.", done, now.total));
    else if (static_cast<std::size_t>(done) < now.total)
        services_.notify(NoticeKind::Error,
                         fmt::format("Đã xử lý {} tệp, {} tệp bị lỗi.", done, now.total - done));
    else
        services_.notify(NoticeKind::Success, fmt::format("Đã xử lý xong {} tệp.", done));
    on_changed();
}

}  // namespace lumora::gui
