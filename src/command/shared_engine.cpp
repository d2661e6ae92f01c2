#include "command/shared_engine.h"

#include <thread>

namespace lumora::command {

Result<InteractiveEngine> lock_interactive_ocr_engine(CommandContext& context) {
    auto slot = context.ocr_engine.lock();
    if (!*slot)
        slot->emplace(TRY(OneOcrEngine::create(static_cast<int>(std::thread::hardware_concurrency()))));
    return InteractiveEngine(std::move(slot));
}

}  // namespace lumora::command
