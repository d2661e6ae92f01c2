#include "gui/system/activation.h"

#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string_view>

#include "gui/system/x11.h"

namespace lumora::gui {
namespace {

// When the user asked for the new start: identifiers end in "_TIME" and the X server's milliseconds.
std::uint32_t time_of(const std::string& activation) {
    const std::size_t at = activation.rfind("_TIME");
    return at == std::string::npos
               ? 0
               : static_cast<std::uint32_t>(std::strtoul(activation.c_str() + at + 5, nullptr, 10));
}

constexpr std::string_view active_window = "_NET_ACTIVE_WINDOW";

enum class Asker { Program = 1, User = 2 };

// The toolkit would ask with the time of the last click in this program, which is too old to win.
void ask_for_focus(xcb_window_t window, Asker asker, std::uint32_t time) {
    xcb_connection_t* connection = x11_connection();
    if (!connection) return;
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = x11_atom(connection, active_window);
    message.data.data32[0] = static_cast<std::uint32_t>(asker);
    message.data.data32[1] = time;
    xcb_send_event(connection, 0, x11_root(connection),
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
    xcb_flush(connection);
}

// Not every desktop brings windows back whose monitor was unplugged.
void return_to_screens(QWidget& window) {
    const QRect frame = window.frameGeometry();
    const auto shows_title = [title = QPoint(frame.center().x(), frame.top())](const QScreen* screen) {
        return screen->geometry().contains(title);
    };
    if (std::ranges::none_of(QGuiApplication::screens(), shows_title))
        window.move(QGuiApplication::primaryScreen()->availableGeometry().center() -
                    QRect({}, frame.size()).center());
}

}  // namespace

void bring_to_front(QWidget& window, const std::string& activation) {
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    return_to_screens(window);
    window.raise();
    if (const std::uint32_t time = time_of(activation))
        ask_for_focus(static_cast<xcb_window_t>(window.winId()), Asker::Program, time);
    else
        window.activateWindow();
}

std::uint32_t window_in_front() {
    xcb_connection_t* connection = x11_connection();
    if (!connection) return 0;
    const std::unique_ptr<xcb_get_property_reply_t, decltype(&std::free)> active(
        xcb_get_property_reply(connection,
                               xcb_get_property(connection, 0, x11_root(connection),
                                                x11_atom(connection, active_window), XCB_ATOM_WINDOW, 0, 1),
                               nullptr),
        &std::free);
    if (!active || xcb_get_property_value_length(active.get()) != sizeof(xcb_window_t)) return 0;
    return *static_cast<const xcb_window_t*>(xcb_get_property_value(active.get()));
}

void bring_to_front(std::uint32_t window) {
    ask_for_focus(window, Asker::User, XCB_CURRENT_TIME);
}

}  // namespace lumora::gui
