#pragma once

#include "gui/state/signature_studio.h"

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

// Makes a signature or stamp, or takes a kept one, and puts it on the current page.
void open_signature_dialog(QWidget& window, EditorServices& services, Documents& documents,
                           SignatureStudio& studio);

}  // namespace lumora::gui
