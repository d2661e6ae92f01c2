#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "gui/state/history.h"
#include "store/project_store.h"

namespace lumora::gui {

// Text that is being typed into a line or cell and not saved yet.
struct UnsavedEdit {
    PageRef page;
    EditFocus focus;
    std::string before;  // the stored text that it replaces
    std::string text;
    bool operator==(const UnsavedEdit&) const = default;
};

// Keeps the text being typed in a file of its project, so that a crash or a power cut costs no more
// than the last moment of typing. A thread of its own writes: the disk never holds up the keyboard.
class EditJournal {
  public:
    explicit EditJournal(const ProjectStore& store);
    ~EditJournal();  // writes what is left
    EditJournal(const EditJournal&) = delete;
    EditJournal& operator=(const EditJournal&) = delete;

    void keep(UnsavedEdit edit);

    // The text is saved, or thrown away by the user.
    void forget(const std::string& project_id);

    // Waits until all that was kept is on the disk.
    void flush();

  private:
    void write_changes(const std::stop_token& stop);

    const ProjectStore& store_;
    std::mutex mutex_;
    std::condition_variable_any changed_, idle_;
    std::map<std::string, std::optional<UnsavedEdit>> waiting_;  // by project; none: remove the file
    bool writing_ = false;
    bool hurry_ = false;
    std::jthread writer_;
};

// What a session that ended without saving left behind.
[[nodiscard]] std::optional<UnsavedEdit> read_unsaved_edit(const ProjectStore& store,
                                                           const std::string& project_id);

// Puts it into the page, unless the text there has changed since. Gives it when it was put in.
[[nodiscard]] Result<std::optional<UnsavedEdit>> recover_unsaved_edit(ProjectStore& store,
                                                                      const std::string& project_id);

}  // namespace lumora::gui
