#include "gui/dialogs/number_fields.h"

#include <QLabel>

namespace lumora::gui {

QSpinBox* make_number(int least, int most, int value, const QString& unit) {
    auto* field = new QSpinBox;
    field->setRange(least, most);
    field->setValue(value);
    field->setSuffix(unit);
    field->setAlignment(Qt::AlignRight);
    field->setMinimumWidth(72);
    field->setMinimumHeight(26);
    return field;
}

NumberFields::NumberFields(QWidget& parent) : grid_(new QGridLayout(&parent)) {
    grid_->setContentsMargins(0, 0, 0, 0);
    grid_->setHorizontalSpacing(12);
    grid_->setVerticalSpacing(10);
    grid_->setColumnStretch(1, 1);
    grid_->setColumnMinimumWidth(0, 94);  // groups of rows below each other stand in line
}

void NumberFields::add(const QString& label, QWidget* field) {
    const int row = grid_->rowCount();
    grid_->addWidget(new QLabel(label), row, 0);
    grid_->addWidget(field, row, 1, 1, 2, qobject_cast<QSpinBox*>(field) ? Qt::AlignLeft : Qt::Alignment());
    field->setAccessibleName(label);
}

QSlider* NumberFields::add_slider(const QString& label, int least, int most, int value, const QString& unit) {
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setRange(least, most);
    auto* number = new QLabel;
    number->setMinimumWidth(52);
    number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    QObject::connect(slider, &QSlider::valueChanged, number,
                     [=](int now) { number->setText(QString::number(now) + unit); });
    slider->setValue(value);
    slider->setAccessibleName(label);
    const int row = grid_->rowCount();
    grid_->addWidget(new QLabel(label), row, 0);
    grid_->addWidget(slider, row, 1);
    grid_->addWidget(number, row, 2);
    return slider;
}

QSpinBox* NumberFields::add_number(const QString& label, int least, int most, int value) {
    QSpinBox* field = make_number(least, most, value);
    add(label, field);
    return field;
}

}  // namespace lumora::gui
