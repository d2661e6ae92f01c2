#pragma once

#include <QIcon>

namespace lumora::gui {

// The program's sign, drawn at any size: a page whose text is being read.
[[nodiscard]] QIcon brand_icon();

}  // namespace lumora::gui
