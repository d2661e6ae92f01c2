#pragma once

#include "gui/state/page_overlays.h"

class QWidget;

namespace lumora::gui {

class Documents;
class EditorServices;

// Looks for personal data in the open document and covers it: all that is found at once, or what the
// user chooses on the pages.
void cover_personal_data(QWidget& window, EditorServices& services, Documents& documents,
                         PageOverlays& overlays);
void open_personal_data_dialog(QWidget& window, EditorServices& services, Documents& documents,
                               PageOverlays& overlays);

}  // namespace lumora::gui
