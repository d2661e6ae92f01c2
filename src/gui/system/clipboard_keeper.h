#pragma once

#include <QObject>

#include "platform/files.h"

namespace lumora::gui {

// What is copied belongs to the program that it was copied in, and would be gone with it. From the first
// copy on a small process waits beside this one with the same texts and pictures, in memory only. When
// this one ends, or is killed, it takes the clipboard over and lives until something else is copied.
class ClipboardKeeper : public QObject {
  public:
    ClipboardKeeper();

    // Call this before the program ends: then the clipboard is never empty. Waits until the other
    // process has it, some 0.1 s.
    void hand_over();

  private:
    void remember_copied();
    [[nodiscard]] bool start_process();

    File memory_;
    qint64 process_ = 0;
};

// That process, a copy of the running program that is started with this argument.
constexpr const char* clipboard_keeper_role = "--keep-clipboard";
[[nodiscard]] int run_clipboard_keeper(int argc, char** argv);

}  // namespace lumora::gui
