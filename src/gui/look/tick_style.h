#pragma once

#include <QProxyStyle>

namespace lumora::gui {

// Fusion, whose boxes and circles to tick can't be seen on a dark ground, with ones that can. Its icons
// are ours: looking for those of the desktop holds up a file dialog for a tenth of a second. Labels,
// questions and tooltips show their text as it is: a file may be called "<h1>".
class TickStyle : public QProxyStyle {
  public:
    TickStyle() : QProxyStyle("Fusion") {}
    using QProxyStyle::polish;

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override;
    void polish(QWidget* widget) override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;
};

}  // namespace lumora::gui
