#pragma once

#include <QImage>
#include <QWidget>

namespace lumora::gui {

// A picture as large as there is room, or a note in its place.
class PictureView : public QWidget {
  public:
    void show_picture(QImage picture);
    void show_note(const QString& note);

    // Where the picture stands in the widget.
    [[nodiscard]] QRectF picture_area() const;

  protected:
    void paintEvent(QPaintEvent*) override;

  private:
    QImage picture_, scaled_;
    QString note_;
};

}  // namespace lumora::gui
