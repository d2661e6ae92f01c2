#pragma once

#include <functional>

#include "gui/capture/captured_picture.h"
#include "jobs/command_context.h"

namespace lumora::gui {

// Puts the picture above all windows, at the place and in the size in which it was on the screen. It
// stays there until the user closes it. `open_in_editor` takes the picture over to the editor.
void pin_capture(CapturedPicture picture, CommandContext& context,
                 std::function<void(RgbImage)> open_in_editor);

// Whether any is on the screen.
[[nodiscard]] bool has_pins();

}  // namespace lumora::gui
