#pragma once

#include <QProxyStyle>

namespace lumora::gui {

// Fusion, whose boxes and circles to tick can't be seen on a dark ground, with ones that can.
class TickStyle : public QProxyStyle {
  public:
    TickStyle() : QProxyStyle("Fusion") {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
};

}  // namespace lumora::gui
