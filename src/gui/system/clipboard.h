#pragma once

#include <QImage>
#include <QString>

#include "base/image.h"

namespace lumora::gui {

// Programs that know no formatting take the plain text.
void copy_html(const QString& html, const QString& text);
void copy_text(const QString& text);
void copy_picture(const QImage& picture);

// The picture that the user copied, in this program or another.
[[nodiscard]] Result<RgbaImage> copied_picture();

}  // namespace lumora::gui
