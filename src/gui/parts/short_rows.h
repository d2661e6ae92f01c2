#pragma once

#include <QString>

namespace lumora::gui {

// For tooltips, which are as wide as their longest row, be it wider than the screen.
[[nodiscard]] QString in_short_rows(const QString& text);

}  // namespace lumora::gui
