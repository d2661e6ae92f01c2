#include "gui/system/blocked_close.h"

#include <QApplication>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

bool belongs_to(const QWidget& dialog, const QWidget* window) {
    const QWidget* owner = dialog.parentWidget();
    while (owner && owner->window() != window) owner = owner->window()->parentWidget();
    return owner;
}

}  // namespace

BlockedClose::BlockedClose(std::function<void(QWidget& dialog)> on_blocked)
    : on_blocked_(std::move(on_blocked)) {
    qApp->installNativeEventFilter(this);
}

bool BlockedClose::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
    QWidget* dialog = QApplication::activeModalWidget();
    if (!dialog || type != "xcb_generic_event_t") return false;
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    if ((event->response_type & 0x7f) != XCB_CLIENT_MESSAGE) return false;
    const auto* wish = reinterpret_cast<const xcb_client_message_event_t*>(event);
    static const xcb_atom_t close = x11_atom(x11_connection(), "WM_DELETE_WINDOW");
    if (wish->data.data32[0] != close) return false;
    const QWidget* window = QWidget::find(wish->window);
    if (window && belongs_to(*dialog, window)) on_blocked_(*dialog);
    return false;
}

}  // namespace lumora::gui
