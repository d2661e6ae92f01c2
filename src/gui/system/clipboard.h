#pragma once

#include <QImage>
#include <QString>

namespace lumora::gui {

// Programs that know no formatting take the plain text.
void copy_html(const QString& html, const QString& text);
void copy_text(const QString& text);
void copy_picture(const QImage& picture);

}  // namespace lumora::gui
