#pragma once

#include <QWidget>
#include <cstdint>
#include <string>

namespace lumora::gui {

// Shows the window above the others and gives it the keys. Desktops allow that only to the program
// that the user has just called on: `activation` is what they gave the new start to prove it.
void bring_to_front(QWidget& window, const std::string& activation);

// The window that the user works in, of whichever program, by its X11 name; 0: unknown.
[[nodiscard]] std::uint32_t window_in_front();
void bring_to_front(std::uint32_t window);

}  // namespace lumora::gui
