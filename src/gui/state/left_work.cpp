#include "gui/state/left_work.h"

#include <set>
#include <string>

#include "gui/state/edit_journal.h"
#include "gui/state/unsaved_pages.h"

namespace lumora::gui {

std::vector<std::filesystem::path> find_left_work(const ProjectStore& store) {
    std::set<std::string> projects;
    for (const auto& [name, pages] : read_unsaved_pages(store, {})) projects.insert(pages.project_id);
    std::error_code error;
    for (std::filesystem::directory_iterator folders(store.root(), error);
         !error && folders != std::filesystem::directory_iterator(); folders.increment(error)) {
        std::string project = folders->path().filename().string();
        if (read_unsaved_edit(store, project)) projects.insert(std::move(project));
    }
    std::set<std::filesystem::path> files;
    for (const std::string& project : projects)
        if (const auto document = store.load_document(project)) files.insert(document->source_path);
    return {files.begin(), files.end()};
}

}  // namespace lumora::gui
