#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "gui/state/history.h"
#include "store/project_store.h"

// Pages that were sorted, turned, covered or signed and not yet saved as a PDF: for the next start after a
// crash or a power cut. They are kept in the project of the file that the document was opened from. Documents
// of one project, such as copies of a file, have a file each.
namespace lumora::gui {

struct UnsavedPages {
    Arrangement content;
    std::map<std::uint64_t, std::uint8_t> recognized_turns;  // as the open document has them
};

struct KeptPages {
    std::string project_id;
    std::string name;  // of the file in the project
    auto operator<=>(const KeptPages&) const = default;
};

// For a document that is opened now: no other has it.
[[nodiscard]] KeptPages new_kept_pages(std::string project_id);

// None removes the file.
[[nodiscard]] Result<> write_unsaved_pages(const ProjectStore& store, const KeptPages& kept,
                                           const std::optional<UnsavedPages>& pages);

// All that were left behind, but for those of another program that still runs, or another version.
[[nodiscard]] std::vector<std::pair<KeptPages, UnsavedPages>> read_unsaved_pages(
    const ProjectStore& store, const std::string& project_id);

}  // namespace lumora::gui
