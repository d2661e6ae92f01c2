#pragma once

#include <QImage>
#include <functional>

#include "base/result.h"

namespace lumora::gui {

// Has the desktop take a picture of the screen (org.freedesktop.portal.Screenshot). It may ask the user,
// so the answer can take long; a refusal is an error that says so.
void ask_portal_for_screenshot(std::function<void(Result<QImage>)> then);

}  // namespace lumora::gui
