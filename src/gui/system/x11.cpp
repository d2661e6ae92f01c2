#include "gui/system/x11.h"

#include <QGuiApplication>

namespace lumora::gui {

xcb_connection_t* x11_connection() {
    const auto* application =
        qGuiApp ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return application ? application->connection() : nullptr;
}

xcb_window_t x11_root(xcb_connection_t* connection) {
    return xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
}

}  // namespace lumora::gui
