#pragma once

#include <functional>

#include "gui/capture/capture_key.h"

class QWidget;

namespace lumora::gui {

// Asks for the key that takes pictures of the screen: the user just presses it. `save` makes it hold, or
// says why it can't, and then the question stays open. `ended`: however it ended.
void ask_for_capture_key(QWidget* window, const CaptureKey& current,
                         std::function<Result<>(const CaptureKey&)> save, std::function<void()> ended);

}  // namespace lumora::gui
