#pragma once

#include <QImage>
#include <QString>

#include "base/image.h"

namespace lumora::gui {

// Programs that know no formatting take the plain text.
void copy_html(const QString& html, const QString& text);
void copy_text(const QString& text);
void copy_picture(const QImage& picture);

// What was copied is kept by the program that it was copied in, and would be gone with it. Call this
// before the program ends: a small process takes the clipboard over and lives until something else is
// copied. Waits until that has happened, some 0.1 s.
void keep_clipboard_after_end();

// That process, a copy of the running program that is started with this argument.
constexpr const char* clipboard_keeper_role = "--keep-clipboard";
[[nodiscard]] int run_clipboard_keeper(int argc, char** argv);

// The picture that the user copied, in this program or another.
[[nodiscard]] Result<RgbaImage> copied_picture();

}  // namespace lumora::gui
