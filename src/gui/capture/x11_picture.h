#pragma once

#include <QImage>

namespace lumora::gui {

// The whole X11 desktop, written by the server straight into this program's memory: several times as
// fast as through the connection. Null where that isn't possible: a server on another machine, or
// screens with other than 8 bits a colour.
[[nodiscard]] QImage share_desktop_picture();

}  // namespace lumora::gui
