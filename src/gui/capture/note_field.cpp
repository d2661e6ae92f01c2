#include "gui/capture/note_field.h"

#include <QKeyEvent>
#include <algorithm>

#include "gui/parts/parts.h"

namespace lumora::gui {
namespace {

constexpr int min_width = 230, field_height = 30, around_text = 30, screen_edge = 4;

}  // namespace

NoteField::NoteField(QWidget& window, QPoint place) : QLineEdit(&window), place_(place) {
    setPlaceholderText("Nhập chữ (Enter để chèn)…");
    setAccessibleName("Chữ chèn vào ảnh");
    setCursor(Qt::IBeamCursor);
    connect(this, &QLineEdit::textChanged, this, [this] { fit(); });
    fit();
}

void NoteField::move_to(QPoint place) {
    place_ = place;
    fit();
}

QString NoteField::take_text() {
    finish_typing(*this);
    return text();
}

void NoteField::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        on_enter();
    else if (event->key() == Qt::Key_Escape)
        on_escape();
    else
        QLineEdit::keyPressEvent(event);
    event->accept();
}

void NoteField::fit() {
    const int room = std::max(parentWidget()->width() - 4 * screen_edge, min_width);
    const int width = std::clamp(fontMetrics().horizontalAdvance(text()) + around_text, min_width, room);
    const auto inside = [](int at, int length, int size) {
        return std::max(screen_edge, std::min(at, length - size - screen_edge));
    };
    setGeometry(inside(place_.x(), parentWidget()->width(), width),
                inside(place_.y(), parentWidget()->height(), field_height), width, field_height);
}

}  // namespace lumora::gui
