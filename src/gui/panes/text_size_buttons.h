#pragma once

#include <QWidget>

class QToolButton;

namespace lumora::gui {

class Display;

// Larger, the size itself, smaller: for the boxes that texts are corrected in.
class TextSizeButtons : public QWidget {
  public:
    explicit TextSizeButtons(Display& display);
    void refresh();

  private:
    void set_size(float size);

    Display& display_;
    QToolButton* larger_;
    QToolButton* usual_;
    QToolButton* smaller_;
};

}  // namespace lumora::gui
