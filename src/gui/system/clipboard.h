#pragma once

#include <QImage>
#include <QString>

#include "base/image.h"

namespace lumora::gui {

// Programs that know no formatting take the plain text.
void copy_html(const QString& html, const QString& text);
void copy_text(const QString& text);
void copy_picture(const QImage& picture);

// Wayland desktops hear of what an X11 program copies only while a window of such a program has the focus,
// which the capture on top of all windows has not. Call this when it is gone.
void copy_again_on_wayland();

// Whether the desktop is one of these, however this program talks to it.
[[nodiscard]] bool is_wayland_session();

// The picture that the user copied, in this program or another.
[[nodiscard]] Result<RgbaImage> copied_picture();

}  // namespace lumora::gui
