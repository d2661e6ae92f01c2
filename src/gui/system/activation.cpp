#include "gui/system/activation.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace lumora::gui {
namespace {

// When the user asked for the new start: identifiers end in "_TIME" and the X server's milliseconds.
std::uint32_t time_of(const std::string& activation) {
    const std::size_t at = activation.rfind("_TIME");
    return at == std::string::npos
               ? 0
               : static_cast<std::uint32_t>(std::strtoul(activation.c_str() + at + 5, nullptr, 10));
}

// The toolkit would ask with the time of the last click in this program, which is too old to win.
void ask_for_focus(QWidget& window, std::uint32_t time) {
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11) return;
    xcb_connection_t* connection = x11->connection();
    constexpr char name[] = "_NET_ACTIVE_WINDOW";
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> atom(
        xcb_intern_atom_reply(connection, xcb_intern_atom(connection, 0, std::strlen(name), name), nullptr),
        &std::free);
    if (!atom) return;
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = static_cast<xcb_window_t>(window.winId());
    message.type = atom->atom;
    message.data.data32[0] = 1;  // asked by a program
    message.data.data32[1] = time;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    xcb_send_event(connection, 0, root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
    xcb_flush(connection);
}

}  // namespace

void bring_to_front(QWidget& window, const std::string& activation) {
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    if (const std::uint32_t time = time_of(activation))
        ask_for_focus(window, time);
    else
        window.activateWindow();
}

}  // namespace lumora::gui
