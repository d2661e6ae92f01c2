#include "gui/canvas/page_hand.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QWheelEvent>

#include "gui/canvas/page_canvas.h"
#include "gui/parts/qt_geometry.h"

namespace lumora::gui {

PageHand::PageHand(QWidget& layer, PageCanvas& canvas) : QObject(&layer), layer_(layer), canvas_(canvas) {
    layer.resize(canvas.size());
    layer.installEventFilter(this);
    canvas.installEventFilter(this);
}

bool PageHand::eventFilter(QObject* watched, QEvent* event) {
    if (watched == &canvas_) {
        if (event->type() == QEvent::Resize) layer_.resize(canvas_.size());
        return false;
    }
    if (event->type() == QEvent::Wheel) {  // also over the layer's bars, which keep clicks to themselves
        event->accept();
        if (const auto& wheel = *static_cast<QWheelEvent*>(event); !wheel.buttons())
            (void)canvas_.move_by_wheel(wheel);
        return true;
    }
    if (watched != &layer_) return false;
    switch (event->type()) {
        case QEvent::ChildAdded:
            static_cast<QChildEvent*>(event)->child()->installEventFilter(this);
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return press(*static_cast<QMouseEvent*>(event));
        case QEvent::MouseMove:
            return move(*static_cast<QMouseEvent*>(event));
        case QEvent::MouseButtonRelease:
            if (!held_at_) return false;
            (void)move(*static_cast<QMouseEvent*>(event));  // several moves may have arrived as one
            held_at_.reset();
            show_cursor();
            return true;
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            if (static_cast<QKeyEvent*>(event)->key() != Qt::Key_Space) return false;
            if (!static_cast<QKeyEvent*>(event)->isAutoRepeat())
                hold_space(event->type() == QEvent::KeyPress);
            return true;
        case QEvent::FocusOut:
            if (space_held_) hold_space(false);  // its release goes elsewhere
            return false;
        default:
            return false;
    }
}

bool PageHand::press(const QMouseEvent& event) {
    if (held_at_) return true;
    const bool is_alone = event.buttons() == event.button();  // else the layer is being drawn on
    if (!is_alone || (event.button() != Qt::MiddleButton && !space_held_)) return false;
    held_at_ = event.position();
    show_cursor();
    return true;
}

bool PageHand::move(const QMouseEvent& event) {
    if (!held_at_) return space_held_ && !event.buttons();
    canvas_.drag(to_point(event.position() - *held_at_));
    held_at_ = event.position();
    return true;
}

void PageHand::hold_space(bool held) {
    space_held_ = held;
    show_cursor();
}

void PageHand::show_cursor() {
    layer_.setCursor(held_at_ ? Qt::ClosedHandCursor : space_held_ ? Qt::OpenHandCursor : Qt::CrossCursor);
}

}  // namespace lumora::gui
