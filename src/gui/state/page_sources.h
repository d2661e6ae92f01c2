#pragma once

#include <filesystem>
#include <functional>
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
    std::filesystem::path path;            // that its pages name: the copy which the project keeps of it
    std::vector<PageSummary> summaries;    // one for each page
    std::optional<PdfClassification> pdf;  // none: a picture, or a PDF that can't be told
};

// The same for a file of the program's own, which nobody else writes: its pages name the file itself.
[[nodiscard]] Result<SourceFile> load_own_picture(CommandContext& context, const std::filesystem::path& path);

// A document as it was arranged when the program broke off, but not saved.
struct LeftPages {
    SourceFile file;   // that it was opened from
    std::string name;  // that they are kept under
    UnsavedPages pages;
    std::vector<SourceFile> others;                   // that these pages come from too
    std::map<std::filesystem::path, int> lost_pages;  // by file: neither it nor a copy is there any more
};

struct OpenedSource {
    SourceFile file;
    std::optional<UnsavedEdit> recovered;
    std::vector<LeftPages> left;  // of this file, and of those that stood under its name before
};

// What this program itself works on: nothing of it was left behind.
struct OwnWork {
    std::set<std::string> projects;
    std::set<std::string> unsaved_names;  // also of documents that are closed by now
};

// Opens a PDF or picture as a project, or finds the one it had. Saves what was being typed there when
// the program last ended, and gives it, but for projects that are open now. Reads all summaries, so
// it takes long for a long document.
[[nodiscard]] Result<OpenedSource> load_source_file(CommandContext& context,
                                                    const std::filesystem::path& path, const OwnWork& own);

// The sources of all open documents, by the path that their pages name.
class PageSources {
  public:
    void add(SourceFile source);

    [[nodiscard]] const std::map<std::filesystem::path, SourceFile>& files() const { return files_; }
    [[nodiscard]] const SourceFile* find(const std::filesystem::path& path) const;
    [[nodiscard]] const SourceFile* find_project(const std::string& project_id) const;

    [[nodiscard]] std::set<std::string> project_ids() const;

    // Where a page is recognised; none when its source is unknown or has no such page.
    [[nodiscard]] std::optional<PageRef> page_ref(const PageSlot& slot) const;
    [[nodiscard]] const PageSummary* summary(const PageSlot& slot) const;

    // Reads again what the store says of a page. True when that has changed.
    bool refresh(const ProjectStore& store, const PageRef& page);

    // Forgets the sources that no document needs any more. Gives the projects that still keep a copy of them.
    [[nodiscard]] std::vector<std::string> release(const ProjectStore& store,
                                                   const std::function<bool(const SourceFile&)>& is_needed);

  private:
    std::map<std::filesystem::path, SourceFile> files_;
};

}  // namespace lumora::gui
