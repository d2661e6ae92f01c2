#pragma once

#include <QWidget>
#include <functional>
#include <string>

#include "base/image.h"
#include "gui/view/toasts.h"

namespace lumora::gui {

// Asks where a picture is to be saved, writes it there, and tells what came of it. Returns at once. The
// dialog stays above `parent`, which may be null.
void save_picture_as(RgbImage picture, const QString& name,
                     std::function<void(NoticeKind, const std::string&)> notify, QWidget* parent = nullptr);

}  // namespace lumora::gui
