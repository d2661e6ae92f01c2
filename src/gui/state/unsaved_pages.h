#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "gui/state/history.h"
#include "store/project_store.h"

// Pages that were sorted, turned, covered or signed and not yet saved as a PDF, in a file of their project:
// for the next start after a crash or a power cut.
namespace lumora::gui {

struct UnsavedPages {
    Arrangement content;
    std::map<std::uint64_t, std::uint8_t> recognized_turns;  // as the open document has them
};

// None removes the file.
[[nodiscard]] Result<> write_unsaved_pages(const ProjectStore& store, const std::string& project_id,
                                           const std::optional<UnsavedPages>& pages);

// None: there is nothing, or another version of the program wrote it.
[[nodiscard]] std::optional<UnsavedPages> read_unsaved_pages(const ProjectStore& store,
                                                             const std::string& project_id);

}  // namespace lumora::gui
