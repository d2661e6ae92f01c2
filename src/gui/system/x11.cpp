#include "gui/system/x11.h"

#include <QGuiApplication>
#include <cstdlib>
#include <memory>

namespace lumora::gui {

xcb_connection_t* x11_connection() {
    const auto* application =
        qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return application ? application->connection() : nullptr;
}

xcb_window_t x11_root(xcb_connection_t* connection) {
    return xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
}

xcb_atom_t x11_atom(xcb_connection_t* connection, std::string_view name) {
    const auto request = xcb_intern_atom(connection, 0, static_cast<std::uint16_t>(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> atom(
        xcb_intern_atom_reply(connection, request, nullptr), &std::free);
    return atom ? atom->atom : xcb_atom_t{XCB_ATOM_NONE};
}

}  // namespace lumora::gui
