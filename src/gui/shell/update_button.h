#pragma once

#include <QWidget>
#include <functional>

#include "gui/state/updates.h"

class QLabel;
class QToolButton;

namespace lumora::gui {

// Tells of a new version: nothing until there is one, then how far its download is, then a button that
// puts it in place.
class UpdateButton : public QWidget {
  public:
    UpdateButton();

    std::function<void()> on_restart = [] {};

    void refresh(const Updates& updates);
    void set_narrow(bool narrow);  // leaves the icon out

  private:
    QLabel* progress_;
    QToolButton* button_;
};

}  // namespace lumora::gui
