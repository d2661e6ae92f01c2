#pragma once

#include <QWidget>

#include "gui/parts/command_actions.h"
#include "store/records.h"

class QToolButton;

namespace lumora::gui {

class Documents;

// Stands where the text and the tables of a page will be, and offers to have them read.
class UnreadPage : public QWidget {
  public:
    UnreadPage(Documents& documents, const CommandActions& actions);

    void refresh();

    // Something was read on the page, or there is nothing on it.
    [[nodiscard]] static bool is_read(const Page* page);

  private:
    Documents& documents_;
    QToolButton* select_all_;
};

}  // namespace lumora::gui
