#include "command/shared_engine.h"

#include <thread>

#include "command/open_source.h"

namespace lumora::command {

Result<InteractiveEngine> lock_interactive_ocr_engine(CommandContext& context) {
    auto slot = context.ocr_engine.lock();
    if (!*slot)
        slot->emplace(TRY(OneOcrEngine::create(static_cast<int>(std::thread::hardware_concurrency()))));
    return InteractiveEngine(std::move(slot));
}

std::optional<std::string> project_id_for_slot_source(const ProjectStore& store, const Document& document,
                                                      const std::filesystem::path& source) {
    if (source == document.source_path) return document.doc_id;
    std::error_code error;
    if (std::filesystem::canonical(source, error) == document.source_path && !error) return document.doc_id;
    if (auto id = resolve_project_id_for_source(store, source)) return std::move(*id);
    return std::nullopt;
}

}  // namespace lumora::command
