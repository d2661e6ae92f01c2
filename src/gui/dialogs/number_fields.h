#pragma once

#include <QGridLayout>
#include <QSlider>
#include <QSpinBox>

namespace lumora::gui {

[[nodiscard]] QSpinBox* make_number(int least, int most, int value, const QString& unit = {});

// Rows of settings: what it is, and the field. Numbers that are chosen by eye get a slider.
class NumberFields {
  public:
    explicit NumberFields(QWidget& parent);

    QSlider* add_slider(const QString& label, int least, int most, int value, const QString& unit);
    QSpinBox* add_number(const QString& label, int least, int most, int value);
    void add(const QString& label, QWidget* field);

  private:
    QGridLayout* grid_;
};

}  // namespace lumora::gui
