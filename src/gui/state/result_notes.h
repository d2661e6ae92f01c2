#pragma once

#include <string>
#include <vector>

#include "gui/state/editor_services.h"

namespace lumora::gui {

// Tells what the user should know of a file that was written. Before the word of success, which then stands
// in the status line.
inline void tell_notes(EditorServices& services, const std::vector<std::string>& notes) {
    for (const std::string& note : notes) services.notify(NoticeKind::Notice, note);
}

}  // namespace lumora::gui
