#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "gui/state/edit_journal.h"
#include "gui/state/history.h"
#include "jobs/command_context.h"

namespace lumora::gui {

// A file that pages come from, and what is recognised of it.
struct SourceFile {
    Document document;                     // its project
    std::vector<PageSummary> summaries;    // one for each page
    std::optional<PdfClassification> pdf;  // none: a picture, or a PDF that can't be told
};

// Opens a PDF or picture as a project, or finds the one it had. Saves what was being typed there when
// the program last ended, and gives it, but for projects that are open now. Reads all summaries, so
// it takes long for a long document.
struct OpenedSource {
    SourceFile file;
    std::optional<UnsavedEdit> recovered;
    std::optional<UnsavedPages> unsaved;  // pages as they were arranged then, but not saved
    std::vector<SourceFile> others;       // that these pages come from too
};
[[nodiscard]] Result<OpenedSource> load_source_file(CommandContext& context,
                                                    const std::filesystem::path& path,
                                                    const std::set<std::string>& open_projects);

// The sources of all open documents. Paths are those of the projects: without links.
class PageSources {
  public:
    // Gives the path that its pages are to name.
    std::filesystem::path add(SourceFile source);

    [[nodiscard]] const SourceFile* find(const std::filesystem::path& path) const;

    [[nodiscard]] std::set<std::string> project_ids() const;

    // Where a page is recognised; none when its source is unknown or has no such page.
    [[nodiscard]] std::optional<PageRef> page_ref(const PageSlot& slot) const;
    [[nodiscard]] const PageSummary* summary(const PageSlot& slot) const;

    // Reads again what the store says of a page. True when that has changed.
    bool refresh(const ProjectStore& store, const PageRef& page);

  private:
    std::map<std::filesystem::path, SourceFile> files_;
};

}  // namespace lumora::gui
