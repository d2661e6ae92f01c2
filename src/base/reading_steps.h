#pragma once

#include <string_view>

namespace lumora {

// For telling what a step of reading earns: LUMORA_LEAVE_OUT names steps, with commas between them, that are
// left out. `benchmarks/office_pages/judge.py leave-out` does so one by one.
[[nodiscard]] bool takes_step(std::string_view name);

}  // namespace lumora
