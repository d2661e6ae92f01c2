#pragma once

#include "base/image.h"

namespace lumora::gui {

// A part of the screen as it was, with what the user drew on it.
struct CapturedPicture {
    RgbImage pixels;  // as the screen showed them, never scaled

    // Where its top left corner stood, as QWidget::move takes it.
    float x = 0;
    float y = 0;
    float density = 1;  // pixels of the picture to one unit of widget sizes, on the screen it came from
};

}  // namespace lumora::gui
