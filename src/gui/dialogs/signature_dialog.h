#pragma once

#include "gui/state/signature_studio.h"

class QWidget;

namespace lumora::gui {

// Makes a signature or stamp, or takes a kept one, and puts it on the current page.
void open_signature_dialog(QWidget& window, EditorState& state, SignatureStudio& studio);

}  // namespace lumora::gui
