#pragma once

#include <xcb/xcb.h>

#include <string_view>

// For .cpp files only: the connection that the toolkit has to the X server.
namespace lumora::gui {

[[nodiscard]] xcb_connection_t* x11_connection();  // null on other displays
[[nodiscard]] xcb_window_t x11_root(xcb_connection_t* connection);
[[nodiscard]] xcb_atom_t x11_atom(xcb_connection_t* connection, std::string_view name);  // or XCB_ATOM_NONE

}  // namespace lumora::gui
