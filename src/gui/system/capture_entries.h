#pragma once

#include <QString>
#include <functional>

namespace lumora::gui {

// What places outside the editor's own commands offer of the screen capture: the tray and the start
// window.
struct CaptureEntries {
    std::function<void()> take;
    std::function<void()> change_key;
    std::function<QString()> key;  // "Ctrl+Shift+A"
};

}  // namespace lumora::gui
