#pragma once

#include <atomic>
#include <filesystem>
#include <string>

#include "automation/presets/preset.h"
#include "automation/presets/preset_run.h"
#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_slots.h"

namespace lumora::automation {

// The pages of a PDF or picture as they come.
[[nodiscard]] Result<PageDocument> open_input_document(PdfReader& pdf, const std::filesystem::path& input);

// Applies a preset to one file and never fails otherwise than in the outcome. `base_name`: see
// settle_base_names(). Recognised texts that a user corrected earlier stay.
[[nodiscard]] PresetFileOutcome run_preset_on_file(CommandContext& context, const AutomationPreset& preset,
                                                   const std::filesystem::path& input,
                                                   std::string_view base_name,
                                                   const PresetRunOptions& options,
                                                   const std::atomic<bool>* cancel = nullptr);

}  // namespace lumora::automation
