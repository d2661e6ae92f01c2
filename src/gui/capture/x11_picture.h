#pragma once

#include <QImage>

namespace lumora::gui {

// The whole X11 desktop, handed over in memory that the server shares with this program: several times as
// fast as through the connection. Null where that isn't possible: a server on another machine, or
// screens with other than 8 bits a colour.
[[nodiscard]] QImage share_desktop_picture();

}  // namespace lumora::gui
