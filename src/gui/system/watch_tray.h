#pragma once

#include <QStringList>

namespace lumora::gui {

enum class WatchEnd { Exit, OpenEditor };

// Runs the command line's `watch` with `arguments` beside an icon in the tray, until the user or the
// command itself ends it. `status` is what to end the program with.
WatchEnd watch_with_tray(const QStringList& arguments, int& status);

}  // namespace lumora::gui
