#pragma once

#include <QObject>
#include <QPointF>
#include <optional>

class QMouseEvent;

namespace lumora::gui {

class PageCanvas;

// Keeps a layer over the whole canvas, where the user draws, and still lets him move the page below: by the
// wheel, the middle button, or any while the space bar is held. The wheel turns no page: what was drawn
// would be lost.
class PageHand : public QObject {
  public:
    PageHand(QWidget& layer, PageCanvas& canvas);  // belongs to the layer

  protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    bool press(const QMouseEvent& event);
    bool move(const QMouseEvent& event);
    void hold_space(bool held);
    void show_cursor();

    QWidget& layer_;
    PageCanvas& canvas_;
    std::optional<QPointF> held_at_;  // while the page follows the pointer
    bool space_held_ = false;
};

}  // namespace lumora::gui
