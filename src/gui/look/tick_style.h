#pragma once

#include <QProxyStyle>

namespace lumora::gui {

// Fusion, whose boxes and circles to tick can't be seen on a dark ground, with ones that can. Its icons
// are ours: looking for those of the desktop holds up a file dialog for a tenth of a second.
class TickStyle : public QProxyStyle {
  public:
    TickStyle() : QProxyStyle("Fusion") {}

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;
};

}  // namespace lumora::gui
