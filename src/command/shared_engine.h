#pragma once

#include <optional>

#include "base/result.h"
#include "jobs/command_context.h"

namespace lumora::command {

// The context's own engine, for as long as this lives.
class InteractiveEngine {
  public:
    explicit InteractiveEngine(Guarded<std::optional<OneOcrEngine>>::Access slot) : slot_(std::move(slot)) {}
    OneOcrEngine& operator*() const { return **slot_; }
    OneOcrEngine* operator->() const { return &**slot_; }

  private:
    Guarded<std::optional<OneOcrEngine>>::Access slot_;
};

// For whatever the user recognises by hand. Waits until nobody else uses the engine; the
// first call starts it, and so does every one after a failed start.
[[nodiscard]] Result<InteractiveEngine> lock_interactive_ocr_engine(CommandContext& context);

}  // namespace lumora::command
