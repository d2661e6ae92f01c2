#pragma once

#include <QString>
#include <QTemporaryDir>

namespace lumora::gui {

// Each file dialog of the toolkit writes its settings when it closes, such as the folders beside its list,
// and holds up the window until the disk has them. While this lives they are kept in memory.
class DialogSettings {
  public:
    DialogSettings();
    ~DialogSettings();  // writes them once
    DialogSettings(const DialogSettings&) = delete;
    DialogSettings& operator=(const DialogSettings&) = delete;

  private:
    QTemporaryDir memory_;
    QString disk_;  // empty: there is no folder in memory
};

}  // namespace lumora::gui
