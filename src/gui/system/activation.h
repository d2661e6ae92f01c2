#pragma once

#include <QWidget>
#include <string>

namespace lumora::gui {

// Shows the window above the others and gives it the keys. Desktops allow that only to the program
// that the user has just called on: `activation` is what they gave the new start to prove it.
void bring_to_front(QWidget& window, const std::string& activation);

}  // namespace lumora::gui
