#pragma once

#include <atomic>
#include <span>
#include <string>
#include <vector>

#include "automation/presets/preset.h"
#include "automation/presets/preset_run.h"
#include "base/result.h"
#include "jobs/command_context.h"
#include "store/page_slots.h"

namespace lumora::automation {

// Does the steps of a preset that change pages, in their order; the search for personal data comes
// last, or what it covers would lie elsewhere after the other steps. Gives a note for each page that a step
// could not handle and left as it was. Fails when blank pages or personal data cannot be looked for in every
// page, or when cancelled. New pictures of pages lie among the projects of `context` and stay there.
[[nodiscard]] Result<std::vector<std::string>> apply_preset_page_steps(
    CommandContext& context, PageDocument& document, std::span<const AutomationStep> steps,
    const std::atomic<bool>* cancel = nullptr, const PageProgress& progress = {});

}  // namespace lumora::automation
